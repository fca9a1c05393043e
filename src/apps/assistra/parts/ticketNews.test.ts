/*
 * Checks `newsOf` as seen by ann: each case gives the tickets known before and those of now, and
 * compares the titles alone, in order.
 */
import { expect, it } from 'vitest'
import type { Ticket } from '../records/tickets.ts'
import { newsOf } from './useTicketNews.ts'

const ticket = (id: string, more: Partial<Ticket> = {}) =>
  ({
    id,
    ticket_number: 7,
    subject: 'Lamp',
    status: 'new',
    priority: 'medium',
    updated_by: 'ben',
    ...more,
  }) as Ticket

const titles = (before: Ticket[], now: Ticket[]) =>
  newsOf(new Map(before.map((each) => [each.id, each])), now, 'ann').map(({ title }) => title)

it("tells what others did with tickets, and not one's own work", () => {
  const old = ticket('a')
  // Ben made the last change, but the very same object on both sides counts as no change.
  expect(titles([old], [old])).toEqual([])
  expect(titles([], [ticket('a')])).toEqual(['New ticket: Lamp'])
  expect(titles([], [ticket('a', { updated_by: null })])).toEqual(['New ticket: Lamp'])
  expect(titles([], [ticket('a', { updated_by: 'ann' })])).toEqual([])
  // An unknown ticket that isn't new stays silent.
  expect(titles([], [ticket('a', { status: 'open' })])).toEqual([])
  // One ticket can bring two lines, status first.
  expect(titles([old], [ticket('a', { status: 'in_progress', priority: 'urgent' })])).toEqual([
    'Ticket #7 → in progress',
    'Priority escalated: #7',
  ])
  expect(titles([old], [ticket('a', { status: 'closed', updated_by: 'ann' })])).toEqual([])
})
