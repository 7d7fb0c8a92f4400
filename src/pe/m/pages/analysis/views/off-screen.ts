/** The style of a part that, off the screen, only keeps its likely room: layout is most of what a filter costs. */
export const laidOutWhenSeen = (likelyRems: number) => ({
  contentVisibility: 'auto',
  containIntrinsicHeight: `auto ${likelyRems}rem`,
})
