// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { foldEarlier } from './foldEarlier.ts'

// Each case gives a mail and the words that are left once the fold is taken out.
it.each([
  ['<p>Yes</p><div class="gmail_quote">On Monday …</div>', 'Yes'],
  [
    '<p>Yes</p><div class="moz-cite-prefix">Ann wrote:</div><blockquote type="cite">Hi</blockquote>',
    'Yes',
  ],
  [
    '<div>Yes</div><div id="appendonsend"></div><hr><div id="divRplyFwdMsg">From: Ann</div><div>Hi</div>',
    'Yes',
  ],
  // Whoever says nothing else, or answers between the lines, is read whole.
  ['<div class="gmail_quote">Hi</div>', 'Hi'],
  [
    '<p>See below</p><blockquote type="cite">When?</blockquote><p>At ten</p>',
    'See belowWhen?At ten',
  ],
])('folds earlier mails in %s', (html, shown) => {
  document.body.innerHTML = html
  foldEarlier(document.body, 'Earlier mails')
  const text = document.body.textContent
  // A mail that was read whole has no fold, and then nothing is removed here.
  document.querySelector('details')?.remove()
  expect(document.body.textContent).toBe(shown)
  // Compares without the dots, which are the words of the fold's opener and not of the mail.
  expect(text?.replace('•••', '')).toContain(shown)
})
