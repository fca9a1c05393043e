/*
 * Checks that the headers of a file find their fields, and that prepareReaders tidies, joins and
 * counts what it is given.
 */
import { expect, it } from 'vitest'
import { matchColumns } from '#lib/tables/fields.ts'
import { prepareReaders, readerFields } from './importReaders.ts'

it('finds the columns by their headers', () => {
  const headers = ['Email', 'First Name', 'Mobile Phone', 'Labels']
  expect(matchColumns(headers, readerFields)).toMatchObject({
    email: 0,
    first_name: 1,
    last_name: null,
    phone: 2,
    tags: 3,
  })
})

// Ann's second record differs only in case and is dropped whole, so its phone doesn't reach the
// first. Last name and phone are blank throughout and therefore missing from the columns, though
// the row has them.
it('takes each address once, and names only the columns that say something', () => {
  const { rows, ...rest } = prepareReaders(
    [
      {
        values: {
          email: ' Ann@X.example ',
          first_name: 'Ann',
          tags: 'vip; beta,vip',
          'custom.city': 'Köln',
        },
      },
      { values: { email: 'ann@x.example', phone: '1' } },
      { values: { email: 'nobody' } },
    ],
    ['spring'],
  )
  expect(rows).toEqual([
    {
      email: 'ann@x.example',
      first_name: 'Ann',
      last_name: '',
      phone: '',
      tags: ['vip', 'beta', 'spring'],
      custom_fields: { city: 'Köln' },
    },
  ])
  expect(rest).toEqual({ columns: ['tags', 'first_name'], invalid: 1, doubled: 1 })
})
