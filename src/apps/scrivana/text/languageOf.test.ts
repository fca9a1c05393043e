import { expect, it } from 'vitest'
import { languageOf } from './languageOf.ts'

it.each([
  ['he', 'הסכם זה נכתב בעברית עבור Fjord Ltd'],
  ['ar', 'هذه اتفاقية توريد بين الطرفين'],
  [
    'en',
    'This agreement, in Hebrew הסכם זה נכתב בעברית ומכיל הנחה, is set from the left all the same.',
  ],
  ['en', ''],
])('sets a text by most of its letters: %s', (language, text) => {
  const content = text ? [{ type: 'text', text }] : []
  expect(languageOf({ type: 'doc', content: [{ type: 'paragraph', content }] })).toBe(language)
})
