/*
 * Runs the built-in checks on source texts and their translations and gathers the findings as
 * issues. `runQaChecks` goes through the segments and `checkSegment` through the rules, taking
 * each test from `tests` by the rule's id. A test sees one pair and returns either undefined or a
 * bare finding, which `checkSegment` completes with ids, category and severity. A finding that
 * brings a whole mended target in `fixed` becomes auto-fixable. The tests don't depend on one
 * another, so the order of the rules only sets the order of the issues.
 */
import { blanksAround, withLinesOf } from '#lib/localisation/blanks.ts'
import { compareTags, extractTags } from '#lib/localisation/tags.ts'
import type { Segment } from '../records/segments.ts'
import { checkTermCompliance, type TermMatch } from '../terms/findTerms.ts'
import { lackingNumbers } from './numbersIn.ts'
import { checkBracketBalance, type QaRule, type Severity } from './qaRules.ts'

export type CheckedSegment = Pick<
  Segment,
  'id' | 'segment_number' | 'source_text' | 'target_text' | 'status'
>

export interface QaIssue {
  id: string
  segmentId: string
  segmentNumber: number
  checkId: string
  category: string
  severity: Severity
  message: string
  detail?: string
  sourceSnippet?: string
  targetSnippet?: string
  autoFixable: boolean
  /** The whole target once it is mended. */
  fixed?: string
  /** The translation in which it was found. */
  checked?: string
}

/**
 * Only what a test itself can know; the remaining fields of the issue are the same work for every
 * rule and are added in `checkSegment`.
 */
type Finding = Pick<QaIssue, 'message'> &
  Partial<Pick<QaIssue, 'detail' | 'sourceSnippet' | 'targetSnippet' | 'fixed'>>

interface Languages {
  source: string
  target: string
}

interface Pair extends Languages {
  text: string
  translation: string
  terms: readonly TermMatch[]
}

/**
 * The length check skips pairs in which just one language is in this set, as their character
 * counts don't compare.
 */
const unspaced = new Set(['zh', 'ja', 'ko', 'th'])
const marks = /[.!?:;…。！？：；؟۔।]$/
/**
 * Brings the end marks of other scripts to one form, so that "。" matches "." and "؟" matches "?".
 * A mark without an entry stands for itself.
 */
const alike: Record<string, string> = {
  '。': '.',
  '！': '!',
  '？': '?',
  '：': ':',
  '；': ';',
  '؟': '?',
  '۔': '.',
  '।': '.',
}
const markOf = (text: string) => {
  const mark = marks.exec(text.trim())?.[0] ?? ''
  return alike[mark] ?? mark
}
const listed = (texts: readonly string[]) => texts.join(', ')
/**
 * A term whose chosen field is empty is shown by its source term instead.
 */
const quoted = (matches: readonly TermMatch[], field: 'source_term' | 'target_term') =>
  matches.map(({ term }) => `“${term[field] || term.source_term}”`).join(', ')

/**
 * A letter without case, such as a Chinese one, is neither high nor low, because changing its case
 * leaves it as it is.
 */
const isHigh = (letter: string) => letter !== letter.toLowerCase()
const isLow = (letter: string) => letter !== letter.toUpperCase()

/** Each rule's test of one text and its translation. Only the first one says anything of an empty translation. */
const tests: Record<string, (pair: Pair) => Finding | undefined> = {
  // Equal texts count only if two letters in a row remain once tags and placeholders are gone.
  // "{name} 42" may thus stay as it is.
  untranslated: ({ text, translation }) =>
    text.trim() === translation.trim() && /\p{L}{2}/u.test(text.replace(/<[^>]*>|\{[^}]*\}/g, ''))
      ? { message: 'Translation is identical to the source' }
      : undefined,
  'missing-numbers'({ text, translation, source, target }) {
    const missing = lackingNumbers(text, source, translation, target)
    return missing.length
      ? { message: `Missing numbers: ${listed(missing)}`, sourceSnippet: missing[0] }
      : undefined
  },
  'extra-numbers'({ text, translation, source, target }) {
    // The same comparison as for missing numbers with the sides swapped; each text must keep its
    // own language beside it.
    const extra = lackingNumbers(translation, target, text, source)
    return extra.length
      ? { message: `Extra numbers: ${listed(extra)}`, targetSnippet: extra[0] }
      : undefined
  },
  'missing-tags'({ text, translation }) {
    const { missingTags } = compareTags(text, translation)
    return missingTags.length
      ? {
          message: `Missing tags: ${listed(missingTags)}`,
          sourceSnippet: missingTags[0],
        }
      : undefined
  },
  'extra-tags'({ text, translation }) {
    const { extraTags } = compareTags(text, translation)
    return extraTags.length
      ? { message: `Extra tags: ${listed(extraTags)}`, targetSnippet: extraTags[0] }
      : undefined
  },
  'double-spaces': ({ text, translation }) =>
    / {2}/.test(translation) && !/ {2}/.test(text)
      ? { message: 'Contains double spaces', fixed: translation.replace(/ {2,}/g, ' ') }
      : undefined,
  'leading-trailing-spaces'({ text, translation }) {
    // Puts the source's outer blanks around the trimmed translation. Nothing is reported if that
    // changes nothing, or if `withLinesOf` arrives at the same text.
    const [before, after] = blanksAround(text)
    const fixed = before + translation.trim() + after
    return fixed === translation || withLinesOf(text, translation) === fixed
      ? undefined
      : { message: 'White space at its ends differs from the source', fixed }
  },
  'end-punctuation'({ text, translation, target }) {
    const [mark, own] = [markOf(text), markOf(translation)]
    // A Thai translation may end in a mark that its source lacks; if the source has a mark, the
    // two are still compared.
    if (mark === own || (!mark && target === 'th')) return undefined
    // Greek asks with a semicolon.
    if (target === 'el' && mark === '?' && own === ';') return undefined
    return {
      message: mark
        ? `Source ends with “${mark}”, the translation ${own ? `with “${own}”` : 'without'}`
        : `The source has no “${own}” at its end`,
    }
  },
  'brackets-mismatch'({ translation }) {
    const { balanced, detail } = checkBracketBalance(translation)
    return balanced ? undefined : { message: 'Brackets don’t match', detail }
  },
  // Compares the first letter found anywhere in each text, past digits and quotes. Only a clear
  // clash is reported, one high and one low, so "Hello" against "你好" passes.
  capitalization({ text, translation }) {
    const [a, b] = [/\p{L}/u.exec(text)?.[0] ?? '', /\p{L}/u.exec(translation)?.[0] ?? '']
    if (!a || !b || (isHigh(a) ? !isLow(b) : !(isLow(a) && isHigh(b)))) return undefined
    return {
      message: isHigh(a)
        ? 'Begins with a small letter, the source with a capital'
        : 'Begins with a capital, the source with a small letter',
    }
  },
  'length-ratio'({ text, translation, source, target }) {
    const [a, b] = [text.trim().length, translation.trim().length]
    // In sources under ten characters a word more or less would swing the ratio too far. The check
    // also guarantees that the division below never meets a zero.
    if (a < 10 || unspaced.has(source) !== unspaced.has(target)) return undefined
    const ratio = b / a
    // Both limits themselves pass: for 20 characters, anything from 8 to 50 is accepted, while 51
    // is reported as 255%.
    return ratio > 2.5 || ratio < 0.4
      ? { message: `Translation has ${Math.round(ratio * 100)}% of the source’s length` }
      : undefined
  },
  'repeated-words'({ text, translation }) {
    // The lookarounds do what `\b` can't, since that knows only ASCII letters; they keep "the
    // there" from matching. Case is ignored, so "The the" matches. Without a `g` flag the pattern
    // holds no position between `exec` and `test`.
    const twice = /(?<![\p{L}\d])(\p{L}{2,})\s+\1(?![\p{L}\d])/iu
    const found = twice.exec(translation)
    // Any doubled word in the source silences the rule. The fix removes one repetition at a time:
    // "the the the" becomes "the the".
    return found && !twice.test(text)
      ? {
          message: `Repeated word: “${found[1]}”`,
          targetSnippet: found[0],
          fixed: translation.replace(found[0], found[1]!),
        }
      : undefined
  },
  'glossary-missing'({ translation, terms }) {
    const { missing } = checkTermCompliance(translation, terms)
    return missing.length
      ? {
          message: `Term not used: ${quoted(missing, 'target_term')}`,
          sourceSnippet: missing[0]!.matchedText,
        }
      : undefined
  },
  'glossary-forbidden'({ translation, terms }) {
    const { forbidden } = checkTermCompliance(translation, terms)
    return forbidden.length
      ? { message: `Forbidden term: ${quoted(forbidden, 'target_term')}` }
      : undefined
  },
  'target-same-as-source-tags'({ text, translation }) {
    const [a, b] = [text, translation].map((each) => extractTags(each).map((tag) => tag.text))
    // Order is judged only where `compareTags` calls the pair valid; otherwise the rules for
    // missing and extra tags have their say.
    const isOther = a!.join('\n') !== b!.join('\n') && compareTags(text, translation).valid
    return isOther ? { message: 'Tags stand in another order' } : undefined
  },
  'multiple-exclamation'({ text, translation }) {
    // Mixed runs such as "?!" count as well. Only the first run is looked at, and it is accepted
    // if the source contains exactly the same one.
    const found = /[!?]{2,}|[,;:]{2,}/.exec(translation)
    return found && !text.includes(found[0])
      ? { message: 'Several punctuation marks in a row', targetSnippet: found[0] }
      : undefined
  },
}

interface ChosenRule extends QaRule {
  /** What the workspace chose instead of the usual one. */
  severity?: Severity
}

export function checkSegment(
  { id, segment_number, source_text, target_text }: CheckedSegment,
  rules: readonly ChosenRule[],
  terms: readonly TermMatch[] = [],
  languages: Languages = { source: 'en', target: 'en' },
): QaIssue[] {
  // A blank source gives no issues at all, not even for an empty translation.
  if (!source_text.trim()) return []
  const pair = { ...languages, text: source_text, translation: target_text, terms }
  return rules.flatMap((rule): QaIssue[] => {
    if (!rule.enabled) return []
    // A blank translation is reported by `empty-target` alone, so it doesn't also raise missing
    // numbers, tags and terms. An id without a test finds nothing.
    const found = target_text.trim()
      ? tests[rule.id]?.(pair)
      : rule.id === 'empty-target'
        ? { message: 'Translation is empty' }
        : undefined
    if (!found) return []
    // A test returns at most one finding, so segment id and rule id together name the issue, as
    // long as no rule is listed twice.
    return [
      {
        ...found,
        checked: target_text,
        id: `${id} ${rule.id}`,
        segmentId: id,
        segmentNumber: segment_number,
        checkId: rule.id,
        category: rule.category,
        severity: rule.severity ?? rule.defaultSeverity,
        autoFixable: found.fixed !== undefined,
      },
    ]
  })
}

/** Checks many segments; the map names the terms in each one's source. */
export function runQaChecks(
  segments: readonly CheckedSegment[],
  rules: readonly ChosenRule[],
  glossary: ReadonlyMap<string, readonly TermMatch[]>,
  languages?: Languages,
): { issues: QaIssue[] } {
  // Segments absent from the map are checked without terms. If `languages` is omitted, the default
  // of `checkSegment` takes both sides as English.
  return {
    issues: segments.flatMap((segment) =>
      checkSegment(segment, rules, glossary.get(segment.id), languages),
    ),
  }
}
