/*
 * Tests the rules of forms on small questions made by `question`: which answers are taken, which
 * way logic rules lead, what is stored of a payment, and how an option's key carries its picture,
 * translation and conditions through a new wording. Further tests cover respondents' names, the
 * list of translatable texts and the cleaning of themes. They call the real functions on plain
 * objects, without mocks, and share only the helpers and constants at the top.
 */
import { expect, it } from 'vitest'
import { checkAnswers } from './checkAnswers.ts'
import { collectTranslatableStrings } from './collectStrings.ts'
import {
  added,
  keysOf,
  optionEntries,
  picturesOf,
  removed,
  renamed,
  withOptions,
  withPicture,
} from './entries.ts'
import { type FormQuestion, readQuestions } from './form.ts'
import { type LogicRule, pathThrough, rulesWith } from './logic.ts'
import { respondentName } from './respondentName.ts'
import { translatedQuestion, translator } from './strings.ts'
import { applyThemePreset, buttonFill, cleanTheme, readGradient } from './theme.ts'
import { otherMark, validateAnswer } from './validateAnswer.ts'

/**
 * The type serves as the id, so answers and translation keys below go by names such as
 * `short_text`. `more` is spread last and can replace anything, the id too, which a test needs as
 * soon as it has two questions of one type.
 */
const question = (type: string, more: Partial<FormQuestion> = {}): FormQuestion => ({
  id: type,
  type,
  title: type,
  required: true,
  ...more,
})
const optional = { required: false }
/**
 * Blank `iso` and `countryCode` stand for somebody who typed a number but chose no country.
 */
const phone = (number: string, iso = 'US', countryCode = '+1') => ({ iso, countryCode, number })
const required = 'This field is required'

// Each row has a name, a question, an answer and the message expected, with undefined for an
// answer that is taken. Bounds are inclusive: 12 passes a maximum of 12, while "1.3e1" is read as
// 13 and fails. The half matrix lacks row 1; its 0 for row 2 is the first column, not a gap. An
// optional question still refuses what was begun and left unfinished: a phone number without a
// country, or a first name without the last name that the usual contact fields require.
it.each<[string, FormQuestion, unknown, string | undefined, string?]>([
  ['a missing answer', question('short_text'), '  ', required],
  ['one that nobody asks for', question('short_text', optional), '', undefined],
  ['a screen', question('welcome'), undefined, undefined],
  ['terms that are not accepted', question('legal'), false, required],
  ['a payment', question('payment'), undefined, undefined],
  ['two dots in an address', question('email'), 'a..b@x.org', 'Please enter a valid email address'],
  ['a name of one letter', question('email'), 'a@x.o', 'Please enter a valid email address'],
  ['a good address', question('email'), ' a.b+c@x.io ', undefined],
  [
    'a scheme in capitals',
    question('url'),
    'HTTP://x.org',
    'Please enter a valid URL starting with http:// or https://',
  ],
  [
    'a port of one digit',
    question('url'),
    'http://x.org:8',
    'Please enter a valid URL starting with http:// or https://',
  ],
  ['a whole link', question('url'), 'https://a-b.x.org:80/p?q=1', undefined],
  [
    'a machine by its number',
    question('url'),
    'http://10.0.0.1/',
    'Please enter a valid URL starting with http:// or https://',
  ],
  ['a number at its bound', question('number', { validation: { max: 12 } }), ' 12 ', undefined],
  ['a number with a unit', question('number'), '12kg', 'Please enter a valid number'],
  [
    'a number beyond',
    question('number', { validation: { max: 12 } }),
    '1.3e1',
    'Maximum value is 12',
  ],
  [
    'a short text',
    question('long_text', { validation: { minLength: 4 } }),
    'abc',
    'Must be at least 4 characters',
  ],
  [
    'a text as long as may be',
    question('short_text', { validation: { minLength: 0, maxLength: 3 } }),
    'abc',
    undefined,
  ],
  [
    'half a matrix',
    question('matrix', { validation: { matrixRows: ['a', 'b', 'c'] } }),
    { 0: 1, 2: 0 },
    required,
  ],
  ['a number of ten digits', question('phone'), phone('(415) 555-0100'), undefined],
  [
    'one of nine',
    question('phone'),
    phone('415 555 010'),
    'Please enter a valid phone number (10 digits for United States)',
  ],
  [
    'one without a country',
    question('phone', optional),
    phone('41', '', ''),
    'Please select a country code',
  ],
  ['a blank contact', question('contact_info'), { email: ' ' }, required],
  [
    'a contact without its last name',
    question('contact_info', optional),
    { first_name: 'Ida' },
    'Last name is required',
  ],
  [
    '"Other" without a word',
    question('multiple_choice', { validation: { showOther: true } }),
    otherMark,
    'Please specify your answer for "Other"',
  ],
  [
    'the same where nothing is asked for',
    question('multiple_choice', { ...optional, validation: { showOther: true } }),
    otherMark,
    undefined,
  ],
])('judges %s', (_, asked, answer, message) => {
  // No third argument is passed, so the rows with `otherMark` stand for "Other" chosen without any
  // text.
  expect(validateAnswer(asked, answer)?.text).toBe(message)
})

it('keeps an option’s key and picture when it is worded anew, and gives no key twice', () => {
  // The pictures go by option text and the question has no `optionKeys`, as in older forms, so the
  // texts "Red" and "Blue" become the keys at the first change.
  const images = { Red: 'r.png', Blue: 'b.png' }
  const start = question('picture_choice', {
    options: ['Red', 'Blue'],
    validation: { pictureChoiceImages: images },
  })
  // `withOptions` returns only the fields that change, so they are laid over the question as it
  // was before.
  const step = (before: FormQuestion, change: Parameters<typeof withOptions>[1]) => ({
    ...before,
    ...withOptions(before, change),
  })
  // On the way to "Blue-green" it is called as the other one is.
  const passing = step(step(start, renamed(0, 'Blu')), renamed(0, 'Blue-green'))
  // The first option now reads "Blue-green", yet its picture is still under its key "Red". The map
  // by texts is gone after the first change; otherwise a later option could find a picture there
  // by its wording.
  expect(passing.validation).toEqual({ optionImages: { Red: 'r.png', Blue: 'b.png' } })
  // A new one called as an old one was has no picture of its.
  const other = step(passing, added('Red'))
  // The new option reads "Red" but has a random key, and the first option still holds the key
  // "Red". Looking pictures up by text would give the new one `r.png`.
  expect(picturesOf(other)).toEqual({ Red: 'r.png', Blue: 'b.png' })
  expect(picturesOf(withPicture(other, other.optionKeys![2]!, 'n.png'))).toHaveProperty([
    other.optionKeys![2]!,
  ])
  expect(keysOf(optionEntries(passing))).toEqual(['Red', 'Blue'])
  // Removing the second option takes the key "Blue" away with it. The option added next has the
  // same text but a fresh key, so nothing kept for the removed one passes to it.
  const anew = step(step(passing, removed(1)), added('Blue'))
  expect(anew.options).toEqual(['Blue-green', 'Blue'])
  expect(anew.optionKeys).not.toContain('Blue')

  // The translation was made for "Red" and is still found for "Blue-green", since both have the
  // key "Red". The new "Blue" has no translation under its key and keeps its own text.
  const german = translator({ 'question.picture_choice.option.Red': 'Blaugrün' })
  expect(translatedQuestion(anew, german).options).toEqual(['Blaugrün', 'Blue'])
})

it('leads forward alone, and counts what it passed over as empty', () => {
  const questions = ['a', 'b', 'c', 'd'].map((id) => question('short_text', { id }))
  const rule = (values: Partial<LogicRule>): LogicRule => ({
    id: 'r',
    matchType: 'all',
    action: 'jump',
    targetId: 'd',
    conditions: [{ questionId: 'a', operator: 'equals', value: 'x' }],
    ...values,
  })
  // Joins the ids of the questions on the path, so "ad" means that b and c were passed over.
  const ids = (rules: LogicRule[], answers: object) =>
    pathThrough(questions, rules, answers as Record<string, unknown>)
      .map(({ id }) => id)
      .join('')
  // Skips d as soon as b has an answer.
  const onB = rule({
    action: 'skip',
    conditions: [{ questionId: 'b', operator: 'is_not_empty', value: '' }],
  })
  // The capital "X" meets the condition "x": `equals` doesn't mind the case.
  expect(ids([rule({})], { a: 'X' })).toBe('ad')
  expect(ids([rule({})], { a: 'y' })).toBe('abcd')
  // The jump from a to c passes over b. Its answer is still among those sent but counts as empty,
  // so `onB` doesn't hold and d stays on the path.
  expect(ids([rule({ targetId: 'c' }), onB], { a: 'x', b: 'left over' })).toBe('acd')
  expect(ids([onB], { b: 'said' })).toBe('abc')
  // A jump to an earlier question is ignored; following it would lead from b to a and round again.
  const back = rule({ targetId: 'a', conditions: onB.conditions })
  expect(ids([back], { b: 'said' })).toBe('abcd')
})

it('says of nobody that they came to a payment before they did', () => {
  const form = { questions: [question('short_text'), question('payment')], logic_rules: {} }
  // Returns what is stored for the payment step alone; the text answer is there because that
  // question is required.
  const stored = (sent: object, isFinal: boolean) =>
    checkAnswers(form, { short_text: 'Ida', ...sent }, {}, isFinal).answers.payment
  // Before the end, the step is stored only if the page sent `true` for it. In a final submission,
  // being on the path is enough, even when nothing was sent for it.
  expect([stored({}, false), stored({ payment: true }, false), stored({}, true)]).toEqual([
    undefined,
    'Not confirmed',
    'Not confirmed',
  ])
})

it('asks conditions for what they can still tell', () => {
  const questions = [
    question('multiple_choice', { options: ['Friend'], validation: { showOther: true } }),
    question('short_text', { id: 'which' }),
  ]
  // The answer is `otherMark`, while the condition names the word "Other"; the two have to match.
  const onOther = { questionId: 'multiple_choice', operator: 'equals', value: 'Other' }
  const onDeleted = { questionId: 'deleted', operator: 'is_empty', value: '' }
  // The rule skips the second question when it holds, so a path of two questions means that it
  // didn't.
  const isAsked = (matchType: 'all' | 'any', conditions: LogicRule['conditions']) =>
    pathThrough(
      questions,
      [{ id: 'r', action: 'skip', targetId: 'which', matchType, conditions }],
      { multiple_choice: otherMark },
    ).length === 2
  expect(isAsked('all', [onOther])).toBe(false)
  expect(isAsked('any', [onDeleted, onOther])).toBe(false)
  // A condition on a question that no longer exists is never met, not even `is_empty`. Were it
  // read as an empty answer, this rule would hold and skip the question; under `any`, the other
  // condition can still decide.
  expect(isAsked('all', [onDeleted, onOther])).toBe(true)
  expect(isAsked('any', [onDeleted])).toBe(true)
})

// A full name is joined from its parts, and an email address stands in where there is no name. A
// phone number alone isn't used: the address under "Work email" is taken instead, though no
// question has that id. Without anything to go by, a dash is shown.
it.each([
  [{ who: { first_name: 'Ida', last_name: 'Sø' } }, 'Ida Sø'],
  [{ who: { email: 'ida@x.io' } }, 'ida@x.io'],
  [{ who: { phone: phone('1') }, 'Work email': 'w@x.io' }, 'w@x.io'],
  [{ nick: ' Bo ' }, 'Bo'],
  [{}, '—'],
])('names whoever answered %o', (answers, name) => {
  const questions = [
    question('contact_info', { id: 'who', title: 'Who are you?' }),
    question('short_text', { id: 'nick', title: 'Nickname' }),
  ]
  expect(respondentName({ answers }, questions)).toBe(name)
})

it('lists the texts of a form, each once, in its own language', () => {
  const questions = readQuestions([
    { id: '1', type: 'welcome', title: 'Hallo' },
    { id: '2', type: 'welcome', title: 'Nochmals' },
    { id: '3', type: 'multiple_choice', title: '', options: ['A', '', 'C'] },
    { id: '4', type: 'scale', title: 'Skala', validation: { startLabel: 0 } },
    { id: '5', type: 'matrix', title: 'M' },
  ])
  const strings = collectTranslatableStrings(questions, '', null, 'de')
  // Nine words of buttons and messages, one welcome title, two options, and the titles of the
  // scale and the matrix. Left out are the second welcome title, whose key is taken, the empty
  // title and option, the label 0, and the rows and columns that the matrix never stored.
  expect(strings).toHaveLength(9 + 1 + 2 + 1 + 1)
  expect(strings.find(({ key }) => key === 'button.next')?.defaultValue).toBe('Weiter')
  expect(strings.filter(({ context }) => context === 'Multiple Choice option')).toHaveLength(2)
})

it('fills buttons by the theme, and takes no address from elsewhere', () => {
  const theme = cleanTheme({
    primaryColor: '#fff',
    backgroundColor: 'url(https://spy.example)',
    backgroundValue: 'https://spy.example/a.png',
    logoUrl: `https://old.example/storage/v1/object/public/inquira-media/${'0'.repeat(8)}-0000-0000-0000-${'0'.repeat(12)}/${'1'.repeat(8)}-0000-0000-0000-${'0'.repeat(12)}.png`,
  })
  // A colour that isn't one falls back to the default, while a background value with an address is
  // dropped altogether.
  expect(theme).toMatchObject({ primaryColor: '#fff', backgroundColor: '#ffffff' })
  expect(theme).not.toHaveProperty('backgroundValue')
  // With no gradient colours or direction set, the fill starts from the primary colour and runs at
  // 90 degrees.
  expect(buttonFill({ ...theme, buttonColorMode: 'gradient' })).toBe(
    'linear-gradient(90deg, #fff, #8b5cf6)',
  )
  // A preset replaces the look as a whole: the button colour set before is gone, since the preset
  // names none, but the logo stays.
  const preset = applyThemePreset({ ...theme, buttonColor: '#000' }, { primaryColor: '#123456' })
  expect(preset).toMatchObject({ primaryColor: '#123456', logoUrl: theme.logoUrl })
  expect(preset).not.toHaveProperty('buttonColor')
  expect(readGradient('linear-gradient(90deg, red, url(x))')).toBeUndefined()
})

it('goes on leading by an option that was worded anew', () => {
  const colour = {
    id: 'colour',
    type: 'dropdown',
    title: 'Colour',
    required: true,
    options: ['Red', 'Blue'],
  }
  // Conditions hold the option's text, not its key, so a new wording would leave them pointing at
  // nothing.
  const rule = (value: string): LogicRule => ({
    id: value,
    matchType: 'all',
    action: 'skip',
    targetId: 'why',
    conditions: [{ questionId: 'colour', operator: 'equals', value }],
  })
  const rules = [rule('Red'), rule('Blue')]
  const renamedColour = { ...colour, ...withOptions(colour, renamed(0, 'Crimson')) }
  // Before and after, the first option has the key "Red", which ties "Red" to "Crimson". The rule
  // for "Blue" stays as it was.
  expect(
    rulesWith(rules, colour, renamedColour)?.map(({ conditions }) => conditions[0]?.value),
  ).toEqual(['Crimson', 'Blue'])
  // With "Red" removed there is no new wording to carry over, and the result is undefined instead
  // of a list.
  expect(
    rulesWith(rules, colour, { ...colour, ...withOptions(colour, removed(0)) }),
  ).toBeUndefined()
})
