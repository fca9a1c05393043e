/** Lines with which mail programs begin the mail that is answered, in the languages that customers write most. */
const lines = [
  /^\s*-{2,}\s*(?:original message|ursprüngliche nachricht|message d'origine|mensaje original|messaggio originale|oorspronkelijk bericht)\s*-{2,}\s*$/i,
  /^\s*_{10,}\s*$/,
]
const introduction =
  /^\s*(?:on|am|le|el|il|op|em)\b.{3,300}\b(?:wrote|schrieb|a écrit|escribió|ha scritto|schreef|escreveu)\b.{0,200}:\s*$/i
/** Some write only a head such as "From: … Sent: …". */
const head = /^\s*\*?(?:from|von|de|da|van)\s?:\*?\s.+@/i
const headGoesOn =
  /^\s*\*?(?:sent|date|to|gesendet|datum|an|envoyé|à|enviado|para|inviato|a|verzonden|aan)\s?:/i

const isBlank = (line: string) => !/\S/.test(line)

/** Whether the mail that is answered begins at a line. People, too, write "On Monday I wrote:". */
function beginsEarlier(text: readonly string[], at: number): boolean {
  const line = text[at]!
  if (line.length > 500) return false
  if (lines.some((each) => each.test(line))) return true
  if (head.test(line) && headGoesOn.test(text[at + 1] ?? '')) return true
  // The introduction is often broken in two.
  for (const length of [1, 2]) {
    const whole = text.slice(at, at + length).join(' ')
    if (whole.length > 600 || !introduction.test(whole)) continue
    const next = text.slice(at + length, at + length + 3).find((each) => !isBlank(each))
    if (next?.startsWith('>') || /\d.*@/.test(whole)) return true
  }
  return false
}

/** What a mail says itself, and the earlier mails that its program put below. */
export function splitMail(mail: string): { text: string; earlier: string } {
  const text = mail.replace(/\r\n?/g, '\n').split('\n')
  // What is quoted to the end. An answer between quoted lines stays whole.
  const lastOwn = text.findLastIndex((line) => !line.startsWith('>') && !isBlank(line))
  const start = text.findIndex(
    (line, at) => (at > lastOwn && line.startsWith('>')) || beginsEarlier(text, at),
  )
  const own = text
    .slice(0, start < 0 ? undefined : start)
    .join('\n')
    .trim()
  // Someone who only forwards says nothing else.
  if (start < 0 || !own) return { text: mail.replace(/\r\n?/g, '\n').trim(), earlier: '' }
  return { text: own, earlier: text.slice(start).join('\n').trim() }
}
