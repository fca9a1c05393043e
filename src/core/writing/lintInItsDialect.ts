import { Dialect, type Linter, LocalLinter } from 'harper.js'
import { binary } from 'harper.js/binary'
import type { EnglishLint } from '#lib/writing/englishFindings.ts'
import { looksEnglish } from '#lib/writing/looksEnglish.ts'
import type { EnglishQuestion } from './checkEnglish.ts'
import { noisyRules } from './noisyRules.ts'

const linters = new Map<string, Promise<Linter>>()

/** One for each kind of English: changing the dialect of a linter makes it forget its rules. */
function linterFor(dialect: Dialect, isThorough: boolean): Promise<Linter> {
  const name = `${dialect} ${isThorough}`
  const known = linters.get(name)
  if (known) return known
  const made = (async () => {
    const linter = new LocalLinter({ binary, dialect })
    if (!isThorough) {
      await linter.setLintConfig({ ...(await linter.getDefaultLintConfig()), ...noisyRules })
    }
    return linter
  })()
  linters.set(name, made)
  return made
}

async function lint(text: string, linter: Linter): Promise<EnglishLint[]> {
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
export async function lintInItsDialect({
  text,
  isSurelyEnglish,
  isThorough,
}: Omit<EnglishQuestion, 'id'>): Promise<EnglishLint[] | undefined> {
  const linter = await linterFor(Dialect.American, isThorough)
  const isEnglish = isSurelyEnglish || (looksEnglish(text) ?? (await linter.isLikelyEnglish(text)))
  if (!isEnglish) return undefined
  const american = await lint(text, linter)
  if (!american.some(({ kind }) => kind === 'Spelling')) return american
  const british = await lint(text, await linterFor(Dialect.British, isThorough))
  return british.length < american.length ? british : american
}
