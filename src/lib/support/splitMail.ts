/** Lines with which mail programs begin the mail that is answered, in the languages that customers write most. */
const beginnings = [
  /^\s*-{2,}\s*(?:original message|ursprüngliche nachricht|message d'origine|mensaje original|messaggio originale|oorspronkelijk bericht)\s*-{2,}\s*$/i,
  /^\s*_{10,}\s*$/,
  /^\s*(?:on|am|le|el|il|op|em)\b.{5,300}\b(?:wrote|schrieb|a écrit|escribió|ha scritto|schreef|escreveu)\b.{0,200}:\s*$/i,
]
/** Some write only a head such as "From: … Sent: …". */
const head = /^\s*\*?(?:from|von|de|da|van)\s?:\*?\s.+@/i
const headGoesOn =
  /^\s*\*?(?:sent|date|to|gesendet|datum|an|envoyé|à|enviado|para|inviato|a|verzonden|aan)\s?:/i

/** What a mail says itself, and the earlier mails that its program put below. */
export function splitMail(text: string): { text: string; earlier: string } {
  const lines = text.replace(/\r\n?/g, '\n').split('\n')
  const start = lines.findIndex((line, i) => {
    if (line.length > 500) return false
    // The introduction is often broken in two.
    const joined = `${line} ${lines[i + 1] ?? ''}`.slice(0, 600)
    if (beginnings.some((each) => each.test(line))) return true
    if (beginnings[2]!.test(joined) && (lines[i + 2] ?? '').trim().match(/^(>|$)/)) return true
    if (head.test(line) && headGoesOn.test(lines[i + 1] ?? '')) return true
    // Quoted to the end: an answer between quoted lines stays whole.
    return line.startsWith('>') && lines.slice(i).every((each) => /^(>|\s*$)/.test(each))
  })
  const own = lines
    .slice(0, start < 0 ? undefined : start)
    .join('\n')
    .trim()
  // Someone who only forwards says nothing else.
  if (start < 0 || !own) return { text: text.trim(), earlier: '' }
  return { text: own, earlier: lines.slice(start).join('\n').trim() }
}
