import { Dialect, LocalLinter } from 'harper.js'
import { binary } from 'harper.js/binary'
import type { EnglishLint } from '#lib/writing/englishFindings.ts'
import type { EnglishAnswer, EnglishQuestion } from './checkEnglish.ts'

const linter = new LocalLinter({ binary, dialect: Dialect.American })

async function lint(text: string, dialect: Dialect): Promise<EnglishLint[]> {
  await linter.setDialect(dialect)
  const found = await linter.lint(text, { language: 'plaintext' })
  return found.map((each) => ({
    kind: each.lint_kind(),
    original: each.get_problem_text(),
    start: each.span().start,
    message: each.message(),
    corrections: each.suggestions().map((suggestion) => {
      const words = suggestion.get_replacement_text()
      // The third kind puts something behind the passage.
      return suggestion.kind() === 2 ? each.get_problem_text() + words : words
    }),
  }))
}

/** A text is measured by the English that it is written in: the one with the fewest mistakes. */
async function lintInItsDialect(text: string) {
  const american = await lint(text, Dialect.American)
  if (!american.some(({ kind }) => kind === 'Spelling')) return american
  const british = await lint(text, Dialect.British)
  return british.length < american.length ? british : american
}

addEventListener('message', async ({ data }: MessageEvent<EnglishQuestion>) => {
  const { id, text, isSurelyEnglish } = data
  const answer = (result: Omit<EnglishAnswer, 'id'>) => postMessage({ id, ...result })
  try {
    const isEnglish = isSurelyEnglish || (await linter.isLikelyEnglish(text))
    answer({ lints: isEnglish ? await lintInItsDialect(text) : undefined })
  } catch (error) {
    answer({ failure: String(error) })
  }
})
