/** Brings the keys above the foot where they are covered; nothing moves where they can be seen. */
export function revealKeypad(): void {
  document.getElementById('class-keypad')?.scrollIntoView({ block: 'nearest' })
}
