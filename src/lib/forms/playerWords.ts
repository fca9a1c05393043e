import { wordLists } from './wordLists.ts'

/** What the player itself says, in the order of the lists below. */
const names = [
  'ok',
  'next',
  'submit',
  'start',
  'back',
  'required',
  'invalidEmail',
  'invalidUrl',
  'invalidNumber',
  'firstName',
  'lastName',
  'email',
  'phone',
  'company',
  'street',
  'city',
  'region',
  'postalCode',
  'country',
  'selectAll',
  'continue',
  'yes',
  'no',
  'accept',
  'other',
  'notLikely',
  'veryLikely',
  'signHere',
  'clear',
  'undo',
  'upload',
  'tooLarge',
  'pay',
  'saved',
  'offline',
  'thanks',
  'closed',
] as const

export type PlayerWords = Record<(typeof names)[number], string>

const read = (list: string): PlayerWords => {
  const words = list.split('|')
  return Object.fromEntries(names.map((name, i) => [name, words[i] ?? ''])) as PlayerWords
}

/** A language that the player doesn't speak gets English words. */
export const playerWords = (language: string): PlayerWords =>
  read(wordLists[language] ?? wordLists.en!)
