/*
 * Checks that a mailto link becomes the fields of a letter: names in any case, values decoded, a
 * blind copy dropped, and a lone "%" left as it is.
 */
import { expect, it } from 'vitest'
import { readMailto } from './readMailto.ts'

it.each([
  ['mailto:a+b@x.example', { to: 'a+b@x.example' }],
  [
    'MAILTO:a@x.example?Subject=50%25%20off&cc=b@x.example&bcc=spy@x.example&body=Hi%0D%0AAnn',
    { to: 'a@x.example', subject: '50% off', cc: 'b@x.example', text: 'Hi\nAnn' },
  ],
  ['mailto:?to=a@x.example&subject=50%', { to: 'a@x.example', subject: '50%' }],
])('begins the letter that %s asks for', (link, letter) => {
  expect(readMailto(link)).toEqual({ cc: '', subject: '', text: '', ...letter })
})
