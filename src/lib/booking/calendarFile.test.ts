import { expect, it } from 'vitest'
import { bookingIn, bookingUid } from './calendarFile.ts'

it('knows its own bookings again, also as Outlook writes their ids', () => {
  const id = crypto.randomUUID()
  const hex = [...bookingUid(id)].map((sign) => sign.charCodeAt(0).toString(16)).join('')
  const wrapped = `040000008200E00074C5B7101A82E00800000000${hex.toUpperCase()}00`
  expect([bookingUid(id), wrapped, 'meeting@daymark', ''].map(bookingIn)).toEqual([
    id,
    id,
    undefined,
    undefined,
  ])
})
