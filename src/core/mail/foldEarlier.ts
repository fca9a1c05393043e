/** Where mail programs put the mail that is answered. After those with a name of their own, all the rest is that mail. */
const wholeRest = '#appendonsend, #divRplyFwdMsg'
const places = `${wholeRest}, .gmail_quote, .yahoo_quoted, .moz-cite-prefix, .quoted, blockquote[type="cite"]`

const hasWords = (range: Range) => range.toString().trim() !== ''

/** Folds the mails that a program put below an answer. One that was answered between its lines stays whole. */
export function foldEarlier(body: HTMLElement, label: string): void {
  const start = body.querySelector(places)
  if (!start) return
  const { ownerDocument: page } = body
  const before = page.createRange()
  before.setStart(body, 0)
  before.setEndBefore(start)
  if (!hasWords(before)) return

  const rest: Element[] = [start]
  while (rest.at(-1)?.nextElementSibling) {
    const next = rest.at(-1)!.nextElementSibling!
    if (!start.matches(wholeRest) && !next.matches('blockquote') && next.textContent?.trim()) break
    rest.push(next)
  }
  const after = page.createRange()
  after.selectNodeContents(body)
  after.setStartAfter(rest.at(-1)!)
  if (hasWords(after)) return

  const folded = page.createElement('details')
  const opener = page.createElement('summary')
  opener.textContent = '•••'
  opener.title = label
  opener.ariaLabel = label
  while (start.previousSibling?.nodeName === 'BR') start.previousSibling.remove()
  start.before(folded)
  folded.append(opener, ...rest)
}
