/**
 * A drawing that says how large it is, and not which part of it is shown, gets that said: without it, a cleaned
 * one would show its corner alone.
 */
export function withViewBox(markup: string): string {
  const open = /<svg\b[^>]*>/i.exec(markup)?.[0]
  if (!open || /\sviewBox\s*=/i.test(open)) return markup
  const sizeOf = (name: string) =>
    Number(new RegExp(`\\s${name}\\s*=\\s*["']\\s*([\\d.]+)(?:px)?\\s*["']`, 'i').exec(open)?.[1])
  const [width, height] = [sizeOf('width'), sizeOf('height')]
  if (!(width > 0 && height > 0)) return markup
  return markup.replace(open, () => open.replace(/<svg/i, `<svg viewBox="0 0 ${width} ${height}"`))
}

/** A cleaned drawing as a file of its own, which says what it is and how large. */
export function asFile(markup: string): string {
  const [, width, height] =
    /viewBox="[\d.-]+[\s,]+[\d.-]+[\s,]+([\d.]+)[\s,]+([\d.]+)"/.exec(markup) ?? []
  const size =
    width && !/<svg[^>]*\swidth=/.test(markup) ? ` width="${width}" height="${height}"` : ''
  const kind = /<svg[^>]*\sxmlns=/.test(markup) ? '' : ' xmlns="http://www.w3.org/2000/svg"'
  return markup.replace('<svg', `<svg${kind}${size}`)
}
