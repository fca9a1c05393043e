/** A drawing as the address of a picture: there it can neither run nor fetch anything. */
export const svgAddress = (markup: string): string =>
  `data:image/svg+xml;charset=utf-8,${encodeURIComponent(markup)}`
