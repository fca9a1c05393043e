/**
 * The `ref` of a heading with `tabIndex={-1}` whose step takes the place of the button that led to it: a screen reader
 * reads it out, and Tab goes on from there. Focus that is still somewhere else stays.
 */
export function takeLostFocus(heading: HTMLElement | null): void {
  const held = document.activeElement
  const isLost = !held || held === document.body || held.getClientRects().length === 0
  if (isLost) heading?.focus({ preventScroll: true })
}
