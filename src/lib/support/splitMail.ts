/** Lines with which mail programs begin the mail that is answered, in the languages that customers write most. */
const lines = [
  /^\s*-{2,}\s*(?:original message|ursprüngliche nachricht|message d'origine|mensaje original|messaggio originale|oorspronkelijk bericht|原始邮件)\s*-{2,}\s*$/i,
  /^\s*-{2,}\s*on\b.{5,300}\bwrote\s*-{2,}\s*$/i,
]
const introduction =
  /^\s*(?:on|am|le|el|il|op|em)\b.{3,300}\s(?:wrote|schrieb|a écrit|escribió|ha scritto|schreef|escreveu)(?!\p{L}).{0,200}:\s*$/iu
/** In any other language it still says when and to whom: "2027年1月4日(月) 19:12 Ann <ann@example.com>:". */
const timeAndAddress = /\d[:.]\d\d.*@.*:\s*$/
/** Some write only a head such as "From: … Sent: …", or the other way round. */
const from = /^\s*\*?(?:from|von|de|da|van|från|fra|od|от)\s?:\*?\s.+@/i
const sent =
  /^\s*\*?(?:sent|date|gesendet|datum|envoyé|enviad[oa](?: el| em)?|inviato|verzonden|skickat|sendt|wysłan[oe]|отправлено)\s?:/i
const to = /^\s*\*?(?:to|an|à|para|a|aan)\s?:/i

const isHead = (line: string, next: string): boolean =>
  from.test(line) ? sent.test(next) || to.test(next) : sent.test(line) && from.test(next)

const isBlank = (line: string) => !/\S/.test(line)

/** Whether the mail that is answered begins at a line, with nothing before its own lines. */
function beginsEarlier(text: readonly string[], at: number): boolean {
  const line = text[at]!
  if (line.length > 500) return false
  if (lines.some((each) => each.test(line))) return true
  // Some draw a line above the head. People draw lines, too.
  const head = /^\s*_{10,}\s*$/.test(line) ? at + 1 : at
  if (isHead(text[head] ?? '', text[head + 1] ?? '')) return true
  // The introduction is often broken in two. People, too, write "On Monday I wrote:".
  for (const length of [1, 2]) {
    const whole = text.slice(at, at + length).join(' ')
    if (whole.length > 600 || !introduction.test(whole) || !/\d.*@/.test(whole)) continue
    const next = text.slice(at + length, at + length + 5).find((each) => !isBlank(each))
    if (!next?.startsWith('>')) return true
  }
  return false
}

/** Where the lines begin that are quoted to the end, or -1. An answer between quoted lines stays whole. */
function quotedFrom(text: readonly string[]): number {
  const lastOwn = text.findLastIndex((line) => !line.startsWith('>') && !isBlank(line))
  const quoted = text.findIndex((line, at) => at > lastOwn && line.startsWith('>'))
  if (quoted < 0) return -1
  for (const start of [lastOwn, lastOwn - 1]) {
    const whole = text.slice(Math.max(start, 0), lastOwn + 1).join(' ')
    if (whole.length > 600) break
    if (introduction.test(whole) || timeAndAddress.test(whole)) return Math.max(start, 0)
  }
  return quoted
}

/** What a mail says itself, and the earlier mails that its program put below. */
export function splitMail(mail: string): { text: string; earlier: string } {
  const text = mail.replace(/\r\n?/g, '\n').split('\n')
  const starts = [quotedFrom(text), text.findIndex((_, at) => beginsEarlier(text, at))]
  const start = Math.min(...starts.filter((at) => at >= 0))
  const own = text.slice(0, start).join('\n').trim()
  // Someone who only forwards says nothing else.
  if (start === Number.POSITIVE_INFINITY || !own)
    return { text: text.join('\n').trim(), earlier: '' }
  return { text: own, earlier: text.slice(start).join('\n').trim() }
}
