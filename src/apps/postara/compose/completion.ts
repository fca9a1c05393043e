const longestTail = 60
const longestOverlap = 40
const mostWords = 20
const mostCharacters = 160

/** Whether somebody pauses where a sentence could go on: at the end of a line that has begun. */
export const wantsCompletion = (body: string, caret: number): boolean =>
  body.slice(0, caret).trim().length >= 12 &&
  /^\s*(\n|$)/.test(body.slice(caret)) &&
  /[^\s.!?][ ]?$/.test(body.slice(0, caret))

/** What a model gave, without the quotation marks around it and the words that stand there already. */
export function trimCompletion(completion: string, body: string): string {
  let text = completion
    .replaceAll('\r', '')
    .trim()
    .replace(/^['"`]+|['"`]+$/g, '')
    .replace(/\s+/g, ' ')
    .trim()
  const tail = body.slice(-longestTail).toLowerCase()
  for (let length = Math.min(longestOverlap, text.length); length >= 4; length--) {
    if (!tail.endsWith(text.slice(0, length).toLowerCase())) continue
    text = text.slice(length).trimStart()
    break
  }
  return text.split(' ').slice(0, mostWords).join(' ').slice(0, mostCharacters).trimEnd()
}
