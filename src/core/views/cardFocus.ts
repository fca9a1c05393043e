/** Shows the focus of its title around a whole card. */
export const cardFocusClass =
  '[&_[data-card-title]]:outline-none has-[[data-card-title]:focus-visible]:outline-2 has-[[data-card-title]:focus-visible]:outline-ring'

/** The card whose title has the keys; nothing while a button inside it has them. */
export function cardWithKeys(target: EventTarget): string | undefined {
  const title = (target as Element).closest('[data-card-title]')
  return title?.closest<HTMLElement>('[data-card]')?.dataset.card
}

export const focusCard = (card: Element | null | undefined) =>
  card?.querySelector<HTMLElement>('[data-card-title]')?.focus({ preventScroll: true })
