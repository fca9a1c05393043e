import { expect, it } from 'vitest'
import { mergeTest, readTest } from './subjectTest.ts'

it.each([
  // What both began with, what each made of it, and what becomes of it.
  [['Two'], ['Mine'], ['Two', 'Theirs'], ['Mine', 'Theirs']],
  [['Two'], ['Mine'], ['Theirs'], ['Mine', 'Theirs']],
  [['Two', 'Three'], ['Two'], ['Two', 'Three'], ['Two']],
  [[''], ['Mine'], ['Theirs'], ['Mine', 'Theirs']],
])('keeps the subject lines of two people: %j, %j and %j', (opened, own, theirs, merged) => {
  const test = (subjects: string[], hours = 4) => ({ ...readTest({}), subjects, hours })
  expect(mergeTest(test(opened), test(own), test(theirs, 8))).toMatchObject({
    subjects: merged,
    hours: 8,
  })
})
