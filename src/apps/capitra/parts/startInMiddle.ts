/** The ref of a drawing that is wider than a phone: what everything is joined to stands in its middle. */
export const startInMiddle = (scroller: HTMLElement | null): void => {
  if (scroller) scroller.scrollLeft = (scroller.scrollWidth - scroller.clientWidth) / 2
}
