/** Long enough to go on with an answer after a look elsewhere, and short enough for it to be true still. */
const lifetime = 10 * 60_000

/** Answers that are kept until the page is loaded anew, so that nobody pays for the same one twice within minutes. */
export function recentAnswers<Answer>() {
  const kept = new Map<string, { answer: Answer; at: number }>()
  return {
    find(key: string): Answer | undefined {
      const found = kept.get(key)
      return found && Date.now() - found.at < lifetime ? found.answer : undefined
    },
    keep: (key: string, answer: Answer) => void kept.set(key, { answer, at: Date.now() }),
  }
}
