/**
 * Holds the built-in checks as plain data, together with the bracket test that one of them uses. A
 * catalogue entry gives a rule's texts, its usual severity and whether it starts switched on, but
 * not how it is tested. `checkSegment` finds the test under the same id in its own table and
 * handles `empty-target` by name. An id changed only here would therefore make its rule find
 * nothing, without an error.
 */
export type Severity = 'error' | 'warning' | 'info'

export interface QaRule {
  id: string
  label: string
  category: string
  /**
   * Applies only where the workspace chose no severity of its own.
   */
  defaultSeverity: Severity
  enabled: boolean
  description: string
}

/**
 * `enabled` comes last so that entries can omit it and start switched on; only the tag order rule
 * passes false.
 */
const rule = (
  id: string,
  label: string,
  category: string,
  defaultSeverity: Severity,
  description: string,
  enabled = true,
): QaRule => ({ id, label, category, defaultSeverity, enabled, description })

/** What every translation is checked for. */
export const qaRuleCatalogue: readonly QaRule[] = [
  rule(
    'empty-target',
    'Empty Translation',
    'completeness',
    'error',
    'Target text is empty for a non-empty source',
  ),
  rule(
    'untranslated',
    'Untranslated (Source = Target)',
    'completeness',
    'warning',
    'Target is identical to source text',
  ),
  rule(
    'missing-numbers',
    'Missing Numbers',
    'numbers',
    'error',
    'Numbers in source are missing from target',
  ),
  rule(
    'extra-numbers',
    'Extra Numbers',
    'numbers',
    'warning',
    'Target contains numbers not in source',
  ),
  rule(
    'missing-tags',
    'Missing Tags/Placeholders',
    'tags',
    'error',
    'Tags or placeholders from source are missing in target',
  ),
  rule(
    'extra-tags',
    'Extra Tags/Placeholders',
    'tags',
    'warning',
    'Target contains tags not present in source',
  ),
  rule(
    'double-spaces',
    'Double Spaces',
    'spacing',
    'warning',
    'Target contains consecutive spaces',
  ),
  rule(
    'leading-trailing-spaces',
    'Leading/Trailing Spaces',
    'spacing',
    'warning',
    'Target has unnecessary leading or trailing whitespace',
  ),
  rule(
    'end-punctuation',
    'End Punctuation Mismatch',
    'punctuation',
    'warning',
    'Final punctuation differs between source and target',
  ),
  rule(
    'brackets-mismatch',
    'Brackets Mismatch',
    'punctuation',
    'error',
    'Unmatched brackets or parentheses in target',
  ),
  rule(
    'capitalization',
    'Initial Capitalization',
    'capitalization',
    'info',
    'Target starts with different case than source',
  ),
  rule(
    'length-ratio',
    'Length Ratio',
    'length',
    'warning',
    'Target is significantly longer or shorter than source',
  ),
  rule(
    'repeated-words',
    'Repeated Words',
    'consistency',
    'warning',
    'Same word appears consecutively in target',
  ),
  rule(
    'glossary-missing',
    'Missing Glossary Terms',
    'glossary',
    'error',
    'Required glossary term translations missing from target',
  ),
  rule(
    'glossary-forbidden',
    'Forbidden Terms Used',
    'glossary',
    'error',
    'Forbidden glossary terms found in target',
  ),
  rule(
    'target-same-as-source-tags',
    'Inconsistent Tag Order',
    'tags',
    'info',
    'Tags appear in different order in target',
    false,
  ),
  rule(
    'multiple-exclamation',
    'Multiple Punctuation',
    'punctuation',
    'info',
    'Multiple consecutive punctuation marks in target',
  ),
]

/**
 * Opening signs are the keys and closing ones the values. The check reads both sides, so a new
 * pair needs only one entry here.
 */
const closers: Record<string, string> = { '(': ')', '[': ']', '{': '}', '«': '»' }

/**
 * Keeps a stack of the signs still open and stops at the first fault. "(a]" gives "Unexpected
 * closing ']'", and "((a)" gives "Unclosed '('".
 */
export function checkBracketBalance(text: string): { balanced: boolean; detail: string } {
  const open: string[] = []
  for (const sign of text) {
    if (closers[sign]) open.push(sign)
    else if (Object.values(closers).includes(sign)) {
      // A closing sign must fit the one opened last, so "([a)]" fails at ")". With nothing open
      // the lookup of '' yields undefined, which fits no sign, so a lone closing sign is reported
      // too.
      if (closers[open.at(-1) ?? ''] !== sign) {
        return { balanced: false, detail: `Unexpected closing '${sign}'` }
      }
      open.pop()
    }
  }
  // Whatever is left was never closed; the innermost one is named. Empty text leaves nothing and
  // counts as balanced.
  const last = open.at(-1)
  return last ? { balanced: false, detail: `Unclosed '${last}'` } : { balanced: true, detail: '' }
}
