import { Refusal } from '../reply.ts'

/** Refuses a text that is longer than anybody signs: while it is set in pages, everybody else waits. */
export function requireModestText(text: string, most: number): void {
  if (text.length <= most) return
  const length = most.toLocaleString('en')
  throw new Refusal(
    422,
    'too_long',
    `This text is too long to be signed: it may have ${length} characters.`,
  )
}
