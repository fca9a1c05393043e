/*
 * Runs one stored pattern rule over the segments in a worker of its own and turns the findings
 * into QA issues. `asRule` first shapes the stored rule into one of two forms, and the worker
 * chooses its runner by that form. An empty list means nothing was found or the rule isn't for
 * this language, while undefined means there is no result.
 */
import { runPatiently } from '#core/patterns/runPatiently.ts'
import type { StoredRule } from '../records/qaRules.ts'
import type { Segment } from '../records/segments.ts'
import type { CustomFinding, CustomRule, ScopedFinding, ScopedRule } from './patternRules.ts'
import type { Severity } from './qaRules.ts'
import type { QaIssue } from './runQaChecks.ts'

export interface RuleWork {
  segments: readonly Pick<Segment, 'id' | 'segment_number' | 'source_text' | 'target_text'>[]
  rule: ScopedRule | CustomRule
  language: string
}

/** Rules for the translation alone know languages and can mend; the others look at both sides. */
function asRule(stored: StoredRule): ScopedRule | CustomRule {
  const { id, name, pattern, flags, message, enabled, scope, category, languages, auto_fix } =
    stored
  const rule = {
    id,
    name,
    pattern,
    flags,
    message,
    enabled,
    type: stored.type as 'must_match' | 'must_not_match',
    severity: stored.severity as Severity,
  }
  // Only the second form may carry a `scope` key: the worker tests for the key itself, not its
  // value.
  return scope === 'target'
    ? { ...rule, category, languages, compareSource: false, autoFix: auto_fix ?? undefined }
    : { ...rule, scope: scope as ScopedRule['scope'] }
}

/** Runs one rule beside the page, which it could stop for years. Nothing where it took too long. */
export async function runPatternRule(
  stored: StoredRule,
  segments: RuleWork['segments'],
  language: string,
  signal?: AbortSignal,
): Promise<QaIssue[] | undefined> {
  // A rule without languages applies to all of them. Codes are compared whole, so "de" doesn't
  // cover "de-AT".
  if (stored.languages.length > 0 && !stored.languages.includes(language)) return []
  const worker = new Worker(new URL('./rules.worker.ts', import.meta.url), { type: 'module' })
  // Copies just the fields the rules read, so nothing else a segment carries has to be cloned for
  // the worker.
  const work: RuleWork = {
    rule: asRule(stored),
    language,
    segments: segments.map(({ id, segment_number, source_text, target_text }) => ({
      id,
      segment_number,
      source_text,
      target_text,
    })),
  }
  const found = await runPatiently<(ScopedFinding | CustomFinding)[]>(worker, work, {
    patience: 5000,
    signal,
  })
  const texts = new Map(segments.map(({ id, target_text }) => [id, target_text]))
  // One rule may find several things in one segment, so the index keeps the issue ids apart.
  return found?.map((finding, i) => {
    // Compared with undefined further down, so a fix that empties the text still counts as a fix.
    const fixed = 'suggestedFix' in finding ? finding.suggestedFix : undefined
    return {
      id: `${finding.segmentId} ${finding.ruleId} ${i}`,
      segmentId: finding.segmentId,
      segmentNumber: finding.segmentNumber,
      checkId: stored.name,
      category: stored.category,
      severity: finding.severity,
      message: finding.message,
      ...(finding.matchedText && { targetSnippet: finding.matchedText }),
      autoFixable: fixed !== undefined,
      fixed,
      checked: texts.get(finding.segmentId),
    }
  })
}
