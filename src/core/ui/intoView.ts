/** As the `ref` of today's column: on a phone, a week opens where people are in it. */
export const intoView = (element: Element | null) =>
  element?.scrollIntoView?.({ block: 'nearest', inline: 'center' })
