/**
 * Drops elements of a page with all that they hold. The end of each is looked for once: a pattern takes hours over a
 * page that is full of elements without one.
 */
export function withoutElements(html: string, ...names: string[]): string {
  const start = new RegExp(`<(${names.join('|')})\\b`, 'gi')
  const endless = new Set<string>()
  let kept = ''
  let from = 0
  for (let found = start.exec(html); found; found = start.exec(html)) {
    const name = found[1]!.toLowerCase()
    if (endless.has(name)) continue
    const end = new RegExp(`</${name}\\s*>`, 'gi')
    end.lastIndex = found.index
    if (!end.test(html)) {
      endless.add(name)
      continue
    }
    kept += html.slice(from, found.index)
    from = end.lastIndex
    start.lastIndex = from
  }
  return kept + html.slice(from)
}
