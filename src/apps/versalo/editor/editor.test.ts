/*
 * Tests the functions behind the editor on small invented segments, without rendering a component:
 * repetitions, word counts, diffs, completions, filters, marks, lengths, snippets, settings and
 * replacing. The segment helper fills in the usual fields, so a test names just what matters to
 * it.
 */
import { expect, it } from 'vitest'
import {
  computeFileAnalysis,
  computeMatchBands,
  findInconsistencies,
  groupRepetitions,
  propagations,
  repetitionMap,
} from '../parts/repetitions.ts'
import { tokenDiff, wordDiff } from '../parts/wordDiff.ts'
import { revisionsToActivities } from '../records/revisions.ts'
import type { Segment } from '../records/segments.ts'
import { readSettings } from '../settings/userSettings.ts'
import { completionsOf } from './autocomplete.ts'
import { splitAt } from './columnSplit.ts'
import { type FilterCondition, matchesFilterCondition } from './filters.ts'
import { lengthState } from './lengthState.ts'
import { minimapMarks } from './minimapMarks.ts'
import { defaultPseudoOptions, pseudoTranslate } from './pseudoTranslate.ts'
import { replaceWords } from './replaceWords.ts'
import { expandShortcodes } from './snippets.ts'

/**
 * The status follows from whether there is a translation, unless more says otherwise, as it is
 * spread last. The cast hides that some fields are absent; a function that reads one of those gets
 * undefined.
 */
const segment = (id: string, source_text: string, target_text = '', more: Partial<Segment> = {}) =>
  ({
    id,
    source_text,
    target_text,
    status: target_text ? 'translated' : 'untranslated',
    match_percent: 0,
    word_count: 2,
    char_count: 9,
    context_before: null,
    context_after: null,
    plural_form: 0,
    tags: [],
    ...more,
  }) as Segment

it('fills empty repetitions of the same words in the same context, and no others', () => {
  // Of the empty ones b alone qualifies: c and i have another context, e is written in lower case,
  // and f is locked. h stays empty because g, which has words for it, is still a draft.
  const all = [
    segment('a', 'Open', 'Öffnen', { status: 'confirmed' }),
    segment('b', 'Open'),
    segment('c', 'Open', '', { context_before: 'state' }),
    segment('d', 'Open', 'Auf'),
    segment('e', 'open'),
    segment('f', 'Open', '', { status: 'locked' }),
    segment('g', 'Close', 'Zu', { status: 'draft' }),
    segment('h', 'Close'),
    segment('i', 'Open', '', { context_after: 'The state of a door' }),
  ]
  // Both a and d could lend their words; a, which is confirmed and comes first, is taken.
  expect(propagations(all)).toEqual([{ id: 'b', text: 'Öffnen' }])
  // With a segment given, its words are the ones that spread, yet a keeps its own.
  expect(propagations(all, all[3])).toEqual([{ id: 'b', text: 'Auf' }])
  // The list still holds b without words, but b must not be filled in from itself.
  expect(propagations(all, { ...all[1]!, target_text: 'Neu', status: 'confirmed' })).toEqual([])
  // Grouping is looser than filling in: case and context don't matter, so e, c and i belong as
  // well. The best status comes from f, though f has no translation.
  expect([...groupRepetitions(all).values()][0]).toMatchObject({
    segmentIds: ['a', 'b', 'c', 'd', 'e', 'f', 'i'],
    bestStatus: 'locked',
  })
  expect([...repetitionMap(all)][0]).toEqual(['a', { count: 7, groupIndex: 0, isFirst: true }])
  const variants = findInconsistencies(all.map((each) => ({ ...each, file_id: 'f' })))
  // Only a and d have words for 'Open', and they differ. 'Close' has a single translation and is
  // no inconsistency.
  expect(variants).toMatchObject([{ sourceText: 'Open', segmentCount: 2 }])
})

it('corrects what was filled in with the words that are corrected', () => {
  const filled = { revision_type: 'propagate' } as const
  // b was filled in and nobody has confirmed it, so it follows a. c is confirmed and has another
  // context, so it keeps its words.
  const all = [
    segment('a', 'Save', 'Speichern', { status: 'confirmed' }),
    segment('b', 'Save', 'Sichern', filled),
    segment('c', 'Save', 'Sichern', { ...filled, status: 'confirmed', context_before: 'menu' }),
  ]
  expect(propagations(all, all[0])).toEqual([{ id: 'b', text: 'Speichern' }])
  // Somebody else stands by the former words.
  const other = segment('d', 'Save', 'Sichern', { status: 'confirmed' })
  // d is confirmed with the very words that b has, which is enough to leave b alone.
  expect(propagations([...all, other], all[0])).toEqual([])
})

it('weighs words by what is known of them', () => {
  // a and b are both known to 100 percent, but only b has a context, which splits them into ice
  // and exact. d and e are the same text, counted once as new and once as a repetition.
  const all = [
    segment('a', 'One two', '', { match_percent: 100 }),
    segment('b', 'One two', '', { match_percent: 100, context_before: 'x' }),
    segment('c', 'Three', '', { word_count: 3, match_percent: 86 }),
    segment('d', 'Four'),
    segment('e', 'Four'),
  ]
  const weights = {
    ice: 0,
    exact: 0,
    repetition: 0,
    fuzzy95: 0,
    fuzzy85: 0.5,
    fuzzy75: 1,
    fuzzy50: 1,
    new: 1,
  }
  // The words add up as 2 + 2 + 3 + 2 + 2 = 11. By weight, c counts 2 and d counts 2 while the
  // others count nothing, which makes 4, and 4 at a rate of 0.1 costs 0.4.
  const { rows, ...total } = computeFileAnalysis(all, weights, 0.1)
  // Categories without segments have rows too, so they are filtered out before comparing.
  expect(rows.filter(({ segmentCount }) => segmentCount).map(({ category }) => category)).toEqual([
    'ice',
    'exact',
    'repetition',
    'fuzzy85',
    'new',
  ])
  // Half of three words are two.
  expect(total).toMatchObject({ totalWords: 11, totalWeightedWords: 4, estimatedCost: 0.4 })
  // An empty file has no total to divide by and must give 0, not NaN.
  expect(computeMatchBands([])).toMatchObject({ buckets: [], leveragePercent: 0 })
  // Two at 100 percent, one at 86 and two at 0.
  expect(computeMatchBands(all).buckets.map(({ count }) => count)).toEqual([2, 1, 2])
})

it('shows what changed, word by word', () => {
  const told = (tokens: ReturnType<typeof wordDiff>) =>
    tokens.map(({ text, type }) => `${type} ${text}`)
  expect(told(wordDiff('the red car', 'the blue car'))).toEqual([
    'same the',
    'removed red',
    'added blue',
    'same car',
  ])
  // Spaces are tokens of their own: the double space goes and the single one comes, between an
  // unchanged a and b.
  expect(tokenDiff('a  b', 'a b').map(({ text }) => text)).toEqual(['a', '  ', ' ', 'b'])
  const revision = {
    id: '1',
    previous_text: '',
    new_text: 'Hola',
    previous_status: 'draft',
    new_status: 'draft',
    created_at: '',
    change_type: 'edit',
  }
  // An empty former text is spelled out, and the dots follow even a text that wasn't cut.
  expect(revisionsToActivities([revision])[0]).toMatchObject({
    action: 'edit',
    detail: '"(empty)..." → "Hola..."',
  })
})

it('goes on with what is being typed', () => {
  // The cursor stands at the end of the value unless more moves it.
  const complete = (value: string, more: object = {}) =>
    completionsOf({ value, cursor: value.length, matches: [], terms: [], ...more }).map(
      ({ text, label }) => [text, label],
    )
  // The term 'ap' is just what was typed already and so isn't offered. The label is the source
  // term.
  expect(
    complete('I ap', {
      terms: [
        { source: 'Apfel', target: 'apple' },
        { source: 'x', target: 'ap' },
      ],
    }),
  ).toEqual([['I apple', 'Apfel']])
  // The completion brings the capital letter of the match with it. The word 'Hello' alone equals
  // what is typed, so there is no second entry.
  expect(complete('hello', { matches: [{ target_text: 'Hello world', score: 90 }] })).toEqual([
    ['Hello world', 'TM 90%'],
  ])
  expect(complete('say wo', { matches: [{ target_text: 'Hello world of', score: 90 }] })).toEqual([
    ['say world of', 'TM word'],
  ])
  expect(complete('a')).toEqual([])
})

// Both bounds belong to the range: 99 passes with a max of 99 and fails with 98. Case matters only
// on request, and a condition of an unknown type lets nothing through.
it.each<[FilterCondition, boolean]>([
  [{ type: 'match_percent', min: 75, max: 99 }, true],
  [{ type: 'match_percent', min: 75, max: 98 }, false],
  [{ type: 'source_contains', text: 'total' }, true],
  [{ type: 'source_contains', text: 'total', caseSensitive: true }, false],
  [{ type: 'has_tag', tag: 'x' }, false],
  [{ type: 'is_repetition' }, false],
  [{ type: 'other' } as never, false],
])('filters by %j', (condition, isShown) => {
  expect(matchesFilterCondition(segment('a', 'TOTAL', 'x', { match_percent: 99 }), condition)).toBe(
    isShown,
  )
})

it('draws at most 120 marks for a file', () => {
  const list = (length: number) => Array.from({ length }, (_, i) => segment(String(i), ''))
  // Nine segments are too few for marks; from ten on they appear.
  expect(minimapMarks(list(9), 0, new Set())).toEqual([])
  expect(minimapMarks(list(10), 0, new Set())).toHaveLength(10)
  const marks = minimapMarks(list(1000), 10, new Set(['9']))
  // A mark for every ninth segment is the closest step that stays within 120: 1000 / 9 rounds up
  // to 112.
  expect(marks).toHaveLength(112)
  // The second mark stands for segments 9 to 17, so it is the active one although the active
  // segment is number 10.
  expect(marks[1]).toEqual({ at: 9, status: 'untranslated', isBookmarked: true, isActive: true })
})

it('measures lengths, columns, snippets and layouts', () => {
  // Ten characters at 1.5 allow 15, so 16 is one too many; below, 12 of 15 is 80 percent with 3
  // left.
  expect(lengthState({ current: 16, sourceLength: 10, maxRatio: 1.5 })).toMatchObject({
    most: 15,
    over: 1,
    told: '1 character over limit (150% of source)',
  })
  expect(lengthState({ current: 12, sourceLength: 10, maxRatio: 1.5 })).toMatchObject({
    share: 80,
    told: '3 characters remaining (150% of source)',
  })
  // An empty translation has no state to show, even where a limit is set.
  expect(lengthState({ current: 0, limit: 5 })).toBeUndefined()
  // Both ends run into the bounds: 0 lies left of the source column and gives 2 × 0.3, while 952 /
  // 824 is more than 0.7 and gives 2 × 0.7.
  expect([splitAt(0, 1000), splitAt(1000, 1000)]).toEqual([0.6, 1.4])
  const snippet = (shortcode: string, text: string) => ({
    id: shortcode,
    shortcode,
    text,
    description: '',
  })
  // A snippet within a snippet is expanded too, and '$&' must come out literally, though
  // String.replace would read it as the matched text.
  expect(expandShortcodes('a ;x b', [snippet(';x', '$& ;y'), snippet(';y', 'z')])).toBe('a $& z b')
  // undefined says that nothing was found; the translation field relies on it to leave the text
  // alone.
  expect(expandShortcodes('plain', [snippet(';x', 'y')])).toBeUndefined()
  const plain = { ...defaultPseudoOptions, useDiacritics: true, expansionRatio: 1.5, prefix: '>' }
  // The placeholder has to survive unchanged. The text is 10 characters long, and a ratio of 1.5
  // adds 5 more.
  expect(pseudoTranslate('Hi {name}!', plain)).toMatch(/^\[!! >.. \{name\}! .{5} !!\]$/)
  // Settings stored as null fall back to their defaults, and so does an array where an object of
  // preferences is expected.
  expect(
    readSettings({ editor_font_size: null, auto_propagate: null, preferences: [] as never }),
  ).toMatchObject({
    editor_font_size: 13,
    auto_propagate: true,
    preferences: { leastMatch: 50 },
  })
})

it('replaces words in translations, and asks for their confirmation again', () => {
  const text = (id: string, target_text: string, status: string) =>
    ({ id, target_text, status }) as Segment
  const segments = [
    text('a', 'Das Register. Ein Register!', 'confirmed'),
    text('b', 'Das Register', 'locked'),
    text('c', 'das register', 'draft'),
  ]
  const changed = (isExact: boolean) =>
    [...replaceWords(segments, { sought: 'Register', by: '$& Buch', isExact })].map(
      ([id, { target_text, status }]) => [id, target_text, status],
    )
  // Both places in a are replaced, with '$&' taken literally, and its confirmation is withdrawn. b
  // is locked and stays out, and c differs in case.
  expect(changed(true)).toEqual([['a', 'Das $& Buch. Ein $& Buch!', 'translated']])
  // Without regard to case c joins a; b is still left out.
  expect(changed(false)).toHaveLength(2)
})
