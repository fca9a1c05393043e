const silent = new Set(['script', 'style', 'svg', 'noscript'])

/**
 * What a web page says. It goes from tag to tag: a pattern that looks for the end of each takes hours over a page
 * in which none ends.
 */
export function textOfPage(html: string): string {
  const [start = '', ...tags] = html.split('<')
  let hidden: string | undefined
  const texts = tags.map((tag) => {
    const name = /^\/?[a-z]*/i.exec(tag)?.[0].toLowerCase() ?? ''
    if (hidden && name !== `/${hidden}`) return ''
    hidden = silent.has(name) ? name : undefined
    return hidden ? '' : tag.slice(tag.indexOf('>') + 1)
  })
  return [start, ...texts].join(' ').replace(/\s+/g, ' ').trim()
}
