/*
 * Applies the one rule in each message to its segments and posts the findings back; a `scope` key
 * picks the runner.
 */
import { runCustomQaRules, runScopedRegexRules } from './patternRules.ts'
import type { RuleWork } from './runPatternRule.ts'

addEventListener('message', ({ data: { segments, rule, language } }: MessageEvent<RuleWork>) => {
  postMessage(
    'scope' in rule
      ? runScopedRegexRules(segments, [rule])
      : runCustomQaRules(segments, [rule], language),
  )
})
