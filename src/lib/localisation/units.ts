import { countWords } from './countWords.ts'
import { languageCode } from './languages.ts'
import { furtherForms, pluralForms, pluralRule } from './plurals.ts'
import type { ParsedFile, ParsedSegment } from './sourceFile.ts'

/** A text on its way into the database, for all languages of its file or for `only` one. */
export interface Unit {
  number: number
  form?: number
  source: string
  target?: string
  draft?: boolean
  /** The language of the translation that came along. */
  in?: string
  only?: string
  before?: string
  after?: string
  tags?: string[]
  words: number
  chars: number
  /** The segment of an earlier version that it continues, and how much alike their words are. */
  former?: string
  percent?: number
}

const first = (numbers: readonly number[]) =>
  `For ${numbers.slice(0, 4).join(', ')}${numbers.length > 4 ? ', …' : ''}`

/** A text that depends on a number has as many forms as the language. */
function formsOf(
  segment: ParsedSegment,
  language: string,
  own: string | undefined,
  rule: string | undefined,
): Unit[] {
  const {
    plural,
    segment_number: number,
    source_text,
    context_before: before,
    context_after,
    tags,
    isDraft,
  } = segment
  const isOwn = language === own
  const forms = (isOwn && rule && pluralForms(rule)) || pluralForms(pluralRule(language))!
  return forms.map((numbers, form) => {
    // Only what stands for one thing alone is written like one.
    const source = numbers.length === 1 && numbers[0] === 1 ? source_text : plural!.source
    const target = isOwn ? plural!.targets[form] : undefined
    return {
      number,
      form,
      source,
      only: language,
      before,
      after:
        [forms.length > 1 && first(numbers), context_after].filter(Boolean).join('\n') || undefined,
      tags,
      words: countWords(source),
      chars: source.length,
      ...(target && { target, in: language, draft: isDraft }),
    }
  })
}

export const unitsOf = (
  { segments, pluralRule: rule }: Pick<ParsedFile, 'segments' | 'pluralRule'>,
  languages: readonly string[],
  own: string | undefined,
): Unit[] =>
  segments.flatMap((segment): Unit[] => {
    if (segment.plural) {
      return languages.flatMap((language) => formsOf(segment, language, own, rule))
    }
    const unit: Unit = {
      number: segment.segment_number,
      source: segment.source_text,
      before: segment.context_before,
      after: segment.context_after,
      tags: segment.tags,
      words: segment.word_count,
      chars: segment.char_count,
    }
    const { translations, target_text, isDraft: draft, forms } = segment
    if (translations) {
      return languages.map((language) => {
        const target = translations[languageCode(language)]
        return { ...unit, only: language, ...(target && { target, in: language }) }
      })
    }
    // Polish tells three numbers apart where English has two.
    const further = forms
      ? languages.flatMap((only) =>
          furtherForms(only, forms).map(({ name, numbers }, i) => ({
            ...unit,
            only,
            form: i + 1,
            after: first(numbers),
            tags: unit.tags?.map((tag) => tag.replace(/other$/, name)),
          })),
        )
      : []
    return [{ ...unit, ...(target_text && { target: target_text, in: own, draft }) }, ...further]
  })
