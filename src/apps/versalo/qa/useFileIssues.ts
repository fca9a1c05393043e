/*
 * Runs the quality checks over a file's segments in the browser and keeps the issues by segment
 * id. The built-in and profile checks go first, in short slices between timers. The workspace's
 * pattern rules follow one after another, and the state is replaced only once everything is
 * through. What the first two kinds find is cached by segment object across passes, so an edit
 * that gives one segment a new object costs one new check. A change of segments, rules, languages
 * or term lookup stops the pass and starts another.
 */
import { useEffect, useRef, useState } from 'react'
import type { StoredRule } from '../records/qaRules.ts'
import type { Segment } from '../records/segments.ts'
import type { TermMatch } from '../terms/findTerms.ts'
import type { ProfileRule } from './profileRules.ts'
import { runPatternRule } from './runPatternRule.ts'
import { checkSegment, type QaIssue } from './runQaChecks.ts'

interface IssuesInput {
  segments: readonly Segment[]
  rules: Parameters<typeof checkSegment>[1]
  profile: readonly ProfileRule[]
  patterns: readonly StoredRule[]
  termsIn: ((text: string) => TermMatch[]) | undefined
  source: string
  target: string
}

const profileIssues = (segment: Segment, profile: readonly ProfileRule[]): QaIssue[] =>
  profile.flatMap((rule) => {
    // A disabled rule gives false without running its check. That and an empty result both end in
    // the empty list, which `flatMap` drops.
    const message = rule.enabled && rule.check(segment.source_text, segment.target_text)
    if (!message) return []
    return [
      {
        id: `${segment.id} ${rule.id}`,
        segmentId: segment.id,
        segmentNumber: segment.segment_number,
        checkId: rule.id,
        category: rule.category,
        severity: rule.severity,
        message,
        autoFixable: false,
      },
    ]
  })

/** So long the page may be busy with checks at a time, in milliseconds. */
const slice = 8

/**
 * What the checks find in a file. Only what changed is looked at again, a little at a time, so that nobody who types
 * notices. What isn't translated yet has no issues.
 */
export function useFileIssues({
  segments,
  rules,
  profile,
  patterns,
  termsIn,
  source,
  target,
}: IssuesInput) {
  const [state, setState] = useState<{
    bySegment: ReadonlyMap<string, readonly QaIssue[]>
    /** Rules of the workspace that took too long. */
    slow: readonly string[]
    /**
     * Doesn't go back to false: while a later pass runs, the issues of the former one stay in
     * place.
     */
    isDone: boolean
  }>({ bySegment: new Map(), slow: [], isDone: false })
  // Keyed by the object, not the id: a segment changed in place would keep its old issues. Weak,
  // so that entries go when their segments do.
  const known = useRef<{ key: string; termsIn: unknown; issues: WeakMap<Segment, QaIssue[]> }>(
    undefined,
  )
  const key = JSON.stringify([rules, profile, source, target])
  // Kept apart from `key` because pattern issues aren't in the cache: a changed pattern starts a
  // new pass but leaves the cached checks valid.
  const ruleKey = JSON.stringify(patterns)

  // biome-ignore lint/correctness/useExhaustiveDependencies: rules are compared by what they say
  useEffect(() => {
    if (known.current?.key !== key || known.current.termsIn !== termsIn) {
      known.current = { key, termsIn, issues: new WeakMap() }
    }
    const { issues } = known.current
    const stop = new AbortController()
    const languages = { source, target }
    const found = new Map<string, readonly QaIssue[]>()
    const slow: string[] = []
    const ownOf = (segment: Segment): QaIssue[] => {
      const before = issues.get(segment)
      if (before) return before
      const own =
        segment.status === 'untranslated'
          ? []
          : [
              ...checkSegment(segment, rules, termsIn?.(segment.source_text), languages),
              ...profileIssues(segment, profile),
            ]
      issues.set(segment, own)
      return own
    }
    let at = 0
    let timer: ReturnType<typeof setTimeout>
    const addPatterns = async () => {
      const translated = segments.filter(({ target_text }) => target_text)
      for (const rule of patterns.filter(({ enabled }) => enabled)) {
        const own = await runPatternRule(rule, translated, target, stop.signal)
        if (stop.signal.aborted) return
        if (!own) slow.push(rule.name)
        for (const issue of own ?? []) {
          // Builds a new list instead of pushing: the one in `found` may be the cached array, and
          // a push would bring the pattern issues back twice in the next pass.
          found.set(issue.segmentId, [...(found.get(issue.segmentId) ?? []), issue])
        }
      }
      setState({ bySegment: new Map(found), slow, isDone: true })
    }
    const goOn = () => {
      // The time is looked at before each segment, so one slow segment can overrun the slice. `at`
      // lives outside, and the next timer goes on where this one stopped.
      const end = performance.now() + slice
      for (; at < segments.length && performance.now() < end; at += 1) {
        const own = ownOf(segments[at]!)
        if (own.length) found.set(segments[at]!.id, own)
      }
      if (at < segments.length) timer = setTimeout(goOn, 8)
      else if (patterns.some(({ enabled }) => enabled) && segments.length) void addPatterns()
      else setState({ bySegment: found, slow, isDone: true })
    }
    // Somebody who types changes a segment with every pause.
    timer = setTimeout(goOn, 400)
    // Stops a pass in either phase: the timer for the slices, the signal for pattern rules that
    // are still awaited.
    return () => {
      clearTimeout(timer)
      stop.abort()
    }
  }, [segments, key, ruleKey, termsIn])
  return state
}
