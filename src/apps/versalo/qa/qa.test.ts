/*
 * Pins down the checks through small texts and their exact results. Tables cover the brackets, the
 * catalogue and the profile rules; single tests cover tags, workspace expressions, scores,
 * alignment and the report. Many cases sit on a border, where a slightly different expression or a
 * forgotten reset would change the outcome.
 */
import { expect, it } from 'vitest'
import { compareTags, extractTags } from '#lib/localisation/tags.ts'
import { alignWords } from './alignWords.ts'
import {
  type CustomRule,
  runCustomQaRules,
  runScopedRegexRules,
  type ScopedRule,
} from './patternRules.ts'
import { defaultQaProfileRules } from './profileRules.ts'
import { buildQaReportCsv } from './qaReport.ts'
import { checkBracketBalance, qaRuleCatalogue } from './qaRules.ts'
import { checkSegment } from './runQaChecks.ts'
import {
  completenessSignal,
  consistencySignal,
  reviewSegmentQuality,
  segmentConfidence,
} from './segmentQuality.ts'

/**
 * The spread comes last, so a test can override any field, such as the id when several segments
 * have to differ.
 */
const segment = (source_text: string, target_text: string, more: object = {}) => ({
  id: 'a',
  segment_number: 1,
  source_text,
  target_text,
  status: 'translated' as const,
  match_percent: 0,
  ...more,
})

// A closing bracket has to fit the one opened last, so "([)" fails at ")". Of several left open
// the last is named. Angle brackets and quotation marks don't count.
it.each([
  ['([{«»}])', ''],
  [')', "Unexpected closing ')'"],
  ['([)', "Unexpected closing ')'"],
  ['({', "Unclosed '{'"],
  ['<“', ''],
])('balances the brackets of %j', (text, detail) => {
  expect(checkBracketBalance(text)).toEqual({ balanced: !detail, detail })
})

it('compares tags by their texts, and lets an earlier kind win', () => {
  // Tags are counted, not just looked up: two against one leaves one missing.
  expect(compareTags('%s and %s', 'nur %s')).toEqual({
    valid: false,
    missingTags: ['%s'],
    extraTags: [],
  })
  // Order is free, as a translation may have to move its tags.
  expect(compareTags('<b>{x}</b>', '{x}<b></b>').valid).toBe(true)
  // The {y} within the attribute belongs to the tag and isn't listed again.
  expect(extractTags('{x} <a title="{y}">').map(({ text }) => text)).toEqual([
    '{x}',
    '<a title="{y}">',
  ])
  expect(extractTags('Save 50% of it, 10%')).toEqual([])
  expect(compareTags('{} of %1, %2$s', 'von %2$s').missingTags).toEqual(['{}', '%1'])
  // Each language has its own forms, with words of its own.
  const english = 'You have {n, plural, =0 {none} one {one file} other {{n} files}}, {name}'
  const polish =
    '{name}, masz {n, plural, =0 {nic} one {{n} plik} few {{n} pliki} many {{n} plików} other {{n} pliku}}'
  // Polish adds few and many, which English lacks, and that is no mismatch.
  expect(compareTags(english, polish).valid).toBe(true)
  // A plain {n} doesn't stand in for the plural block, which is named by its opening.
  expect(compareTags(english, 'Masz {n} plików').missingTags).toEqual(['{n, plural,', '{name}'])
})

// In numbersIn, 1,234.50 in English and 1.234,50 in German both become "1234.50". The German
// 1234,5 becomes "1234.5", and as values are compared as text, that row expects a number both
// missing and extra.
it.each([
  ['Hello', '', ['empty-target']],
  ['Save it now', 'Save it now', ['untranslated']],
  ['It costs 1,234.50', 'Es kostet 1.234,50', []],
  ['It costs 1,234.50', 'Es kostet 1234,5', ['missing-numbers', 'extra-numbers']],
  ['Version 1.2.3', 'Fassung 1.2.3', []],
  ['Hello {name}', 'Hallo', ['missing-tags']],
  ['Really?', 'Wirklich', ['end-punctuation']],
  ['Really?', '本当？', []],
  ['The end', 'Das  Das Ende ', ['double-spaces', 'leading-trailing-spaces', 'repeated-words']],
  ['One\ntwo\n', 'Eins\nzwei', []],
  ['Open', 'öffnen (', ['brackets-mismatch', 'capitalization']],
])('checks %j as %j', (source, target, found) => {
  const issues = checkSegment(segment(source, target), qaRuleCatalogue, [], {
    source: 'en',
    target: 'de',
  })
  // Compares whole lists, so an additional issue or another order fails too.
  expect(issues.map(({ checkId }) => checkId)).toEqual(found)
})

// "école" passes although it starts small, because the range for accented letters in that rule
// holds both cases.
it.each([
  ['match-capitalization', 'Open', 'école', undefined],
  ['match-capitalization', 'Open', 'open', "Source starts with uppercase but target doesn't"],
  [
    'max-length-ratio',
    '0123456789',
    'x'.repeat(25),
    'Target is 250% of source length (exceeds 200%)',
  ],
  ['preserve-numbers', '7 of 12 or 7', 'x', 'Missing numbers: 7, 12, 7'],
  ['match-final-punctuation', 'Go!', 'Los.', 'Source ends with "!" but target ends with "."'],
  ['no-urls-modified', 'See https://a.b/c) now', 'https://a.b', 'Modified URL: https://a.b/c'],
])('has the rule %s say of %j and %j: %s', (id, source, target, message) => {
  expect(
    defaultQaProfileRules()
      .find((rule) => rule.id === id)
      ?.check(source, target),
  ).toBe(message)
})

it('runs the expressions of a workspace', () => {
  const rule = {
    id: 'r',
    name: 'Rule',
    flags: 'g',
    severity: 'error',
    message: 'No',
    enabled: true,
  } as const
  const scoped = (more: Partial<ScopedRule>): ScopedRule => ({
    ...rule,
    pattern: 'x',
    type: 'must_not_match',
    scope: 'both',
    ...more,
  })
  // The x ends the source at position 13. As the rule is global, a search that went on from there
  // would miss the x in the short translation.
  const own = [segment('a very long x', 'x')]
  // The rule with "(" doesn't compile and has to drop out quietly, leaving the two findings of the
  // other.
  expect(
    runScopedRegexRules(own, [scoped({}), scoped({ pattern: '(' })]).map(({ field }) => field),
  ).toEqual(['source', 'target'])
  expect(
    runScopedRegexRules(
      [segment('7 and 8', '7')],
      [scoped({ pattern: '\\d', type: 'must_match' })],
    ),
  ).toMatchObject([{ message: 'No: "8"', matchedText: '8', field: 'target' }])
  const custom: CustomRule = {
    ...rule,
    pattern: '(\\d) %',
    type: 'must_not_match',
    category: 'x',
    languages: ['de'],
    compareSource: false,
    autoFix: '$1%',
  }
  // The position is that of the first match, while the suggestion mends both.
  expect(runCustomQaRules([segment('a', '5 % und 6 %')], [custom], 'de')).toMatchObject([
    { position: 0, suggestedFix: '5% und 6%' },
  ])
  expect(runCustomQaRules([segment('a', '5 %')], [custom], 'fr')).toEqual([])
  // The rule is for German only, but with no language given it still runs.
  expect(runCustomQaRules([segment('a', '5 %')], [custom])).toHaveLength(1)
})

it('scores, reviews and aligns a translation', () => {
  expect(completenessSignal('TODO', 'TODO')).toMatchObject({
    score: 60,
    detail: 'Contains TODO marker',
  })
  expect(consistencySignal('7 and 8 {x}', '9')).toMatchObject({
    score: 50,
    detail: '2 number(s) missing, 1 tag(s) missing',
  })
  // 20 characters against 4 make the 5.0 in the message.
  expect(reviewSegmentQuality(segment('abcd', 'x'.repeat(20)), [])).toMatchObject({
    score: 75,
    severity: 'minor',
    issues: [{ message: 'Suspicious length ratio (5.0x)' }],
  })
  // "save " differs from "Save" in case and a space, yet has to count as the same source. Its
  // translation agrees but for case, so just one of the two differs.
  const others = [
    segment('Save', 'Sichern', { id: 'b' }),
    segment('save ', 'speichern', { id: 'c' }),
  ]
  const { factors } = segmentConfidence(segment('Save', 'Speichern'), { allSegments: others })
  expect(factors.at(-1)).toMatchObject({ score: 50, description: 'Inconsistent: 1 differ' })
  expect(segmentConfidence(segment('Save', 'Speichern')).factors).toHaveLength(5)
  // "12" pairs by its number and "information" by its beginning. "Page" then expects place 0,
  // finds it taken and gets "auf" one further; "of" gets "Seite" at its own place 2.
  expect(
    alignWords('Page 12 of information', 'Informationen auf Seite 12').map(
      ({ targetWord }) => targetWord,
    ),
  ).toEqual(['auf', '12', 'Seite', 'Informationen'])
  // An empty side gives no links at all, rather than one without a counterpart for each word.
  expect(alignWords('One', '')).toEqual([])
})

it('writes a report that keeps quotes and lines in their cells', () => {
  const issue = {
    id: '1',
    segmentId: 'a',
    segmentNumber: 1,
    checkId: 'c',
    category: 'x',
    severity: 'error',
    message: 'Say "a", b',
  } as const
  // Quotes are doubled and the line break stays within its quoted cell. An issue whose segment
  // isn't in the list keeps its row, with number, texts and status left empty.
  expect(buildQaReportCsv([issue, { ...issue, segmentId: 'gone' }], [segment('a', 'b\nc')])).toBe(
    'Segment #,Severity,Check,Message,Source,Target,Status\n1,error,c,"Say ""a"", b","a","b\nc",translated\n,error,c,"Say ""a"", b","","",',
  )
})
