/*
 * Builds a fixed list of simple checks, each a plain function of source and target that returns a
 * message, or undefined when nothing is wrong. The checks share no state and don't depend on their
 * order. They compare raw characters and know nothing of the languages, so number formats or other
 * scripts' punctuation get no special treatment.
 */
import type { Severity } from './qaRules.ts'

export interface ProfileRule {
  id: string
  name: string
  description: string
  category: 'formatting' | 'grammar' | 'length'
  enabled: boolean
  severity: Severity
  /** What is wrong, or nothing. */
  check: (source: string, target: string) => string | undefined
}

const same = (a: string, b: string) => a.trim().toLowerCase() === b.trim().toLowerCase()

/** Simple rules that each workspace switches and weighs for itself. */
export function defaultQaProfileRules(): ProfileRule[] {
  // Fills in enabled, so every rule starts switched on. Each call of the outer function makes new
  // objects, and changing one list leaves others alone.
  const rule = (
    id: string,
    name: string,
    description: string,
    category: ProfileRule['category'],
    severity: Severity,
    check: ProfileRule['check'],
  ): ProfileRule => ({ id, name, description, category, enabled: true, severity, check })
  return [
    rule(
      'no-double-spaces',
      'No double spaces',
      'Target should not contain consecutive spaces',
      'formatting',
      'warning',
      (_, target) => (/ {2}/.test(target) ? 'Contains double spaces' : undefined),
    ),
    rule(
      'no-leading-trailing-spaces',
      'No leading/trailing whitespace',
      'Target should not start or end with spaces',
      'formatting',
      'warning',
      (_, target) => (target === target.trim() ? undefined : 'Has leading or trailing whitespace'),
    ),
    rule(
      'match-capitalization',
      'Match source capitalization',
      'If source starts uppercase, target should too',
      'grammar',
      'info',
      (source, target) =>
        target && /^[A-Z]/.test(source) && !/^[A-Z\u00c0-\u024f]/.test(target)
          ? "Source starts with uppercase but target doesn't"
          : undefined,
    ),
    rule(
      'match-final-punctuation',
      'Match final punctuation',
      'Target should end with the same type of punctuation as source',
      'formatting',
      'warning',
      (source, target) => {
        // Trimmed, so spaces or a line break at the end don't hide the mark. A text of nothing but
        // spaces gives ''.
        const [mark, own] = [source.trim().at(-1) ?? '', target.trim().at(-1) ?? '']
        // Only a source that ends in one of these marks asks for anything; the target must then
        // end in exactly the same character.
        return source && target && /[.!?;:]/.test(mark) && mark !== own
          ? `Source ends with "${mark}" but target ends with "${own}"`
          : undefined
      },
    ),
    rule(
      'no-repeated-words',
      'No repeated consecutive words',
      "Flag repeated words like 'the the'",
      'grammar',
      'warning',
      (_, target) => {
        // Three characters at least, so short doublings pass. Case is ignored and the first
        // spelling reported: "The the" gives "The". Without a match the result is undefined, which
        // the next line passes on.
        const word = /\b(\w{3,})\s+\1\b/i.exec(target)?.[1]
        return word && `Repeated word: "${word}"`
      },
    ),
    rule(
      'max-length-ratio',
      'Maximum length ratio',
      'Target should not be more than 2x the source length',
      'length',
      'info',
      (source, target) => {
        // An empty source makes this Infinity or NaN, which the length test below keeps from
        // counting. With 10 characters against 25 it is 2.5, reported as 250%; exactly 2 still
        // passes.
        const ratio = target.length / source.length
        return source.length >= 10 && ratio > 2
          ? `Target is ${Math.round(100 * ratio)}% of source length (exceeds 200%)`
          : undefined
      },
    ),
    rule(
      'no-source-in-target',
      'Not identical to source',
      'Target should differ from source (may indicate untranslated)',
      'grammar',
      'info',
      (source, target) =>
        source.trim().length > 3 && same(source, target)
          ? 'Target is identical to source'
          : undefined,
    ),
    rule(
      'preserve-numbers',
      'Preserve numbers',
      'Numbers in source should appear in target',
      'formatting',
      'warning',
      (source, target) => {
        // Compares runs of digits, not values: "1,234.50" counts as 1, 234 and 50. A target
        // without digits gives null, and a Set of null is empty.
        const there = new Set(target.match(/\d+/g))
        // Repeats stay in, so a number missing twice is listed twice.
        const missing = (source.match(/\d+/g) ?? []).filter((number) => !there.has(number))
        return missing.length ? `Missing numbers: ${missing.join(', ')}` : undefined
      },
    ),
    rule(
      'no-urls-modified',
      'URLs preserved',
      'URLs in source should appear unchanged in target',
      'formatting',
      'error',
      (source, target) => {
        const changed = source.match(/https?:\/\/[^\s)]*/g)?.find((url) => !target.includes(url))
        return changed && `Modified URL: ${changed}`
      },
    ),
  ]
}
