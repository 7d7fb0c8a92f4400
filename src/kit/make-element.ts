/** An element with its class and what is in it; texts stay texts. */
export function make<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  look: string,
  ...inside: (string | Node)[]
): HTMLElementTagNameMap[Name] {
  const element = document.createElement(name)
  element.className = look
  element.append(...inside)
  if (name === 'button') element.setAttribute('type', 'button')
  return element
}

export function makeButton(look: string, label: string, press: () => void): HTMLButtonElement {
  const button = make('button', look, label)
  button.addEventListener('click', press)
  return button
}
