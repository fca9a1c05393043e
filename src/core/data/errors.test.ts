import { expect, it } from 'vitest'
import { messageOf } from './errors.ts'

it.each([
  [
    {
      code: '23505',
      message: 'duplicate key value violates unique constraint "tags_scope_name_key"',
      details: 'Key (workspace_id, lower(name))=(5f3c, urgent) already exists.',
    },
    'Another one has this name already.',
  ],
  [
    {
      code: '23503',
      message:
        'update or delete on table "accounts" violates foreign key constraint "lines_account_id_fkey" on table "lines"',
    },
    'Other records still use this one.',
  ],
  [{ code: '40P01', message: 'deadlock detected' }, /^The backend could not do this/],
  // What the product says itself stays, also under the same codes, and where a name opens it.
  [{ code: '23505', message: 'INV-7 is taken.' }, 'INV-7 is taken.'],
  [{ code: '23514', message: 'widgets has no stock left.' }, 'widgets has no stock left.'],
])('%j is put into words', (answer, words) => {
  expect(messageOf(answer)).toEqual(words instanceof RegExp ? expect.stringMatching(words) : words)
})
