import { expect, it } from 'vitest'
import { mergeTags } from './actions.ts'
import { contactHistory } from './contactHistory.ts'
import { momentAt, snoozePresets } from './moments.ts'
import { restAfter } from './restAfter.ts'
import { slugOf } from './slug.ts'
import { splitMail } from './splitMail.ts'
import type { ListedTicket } from './ticket.ts'
import {
  countFilters,
  filterTickets,
  readTicketFilters,
  sortTickets,
  usualFilters,
} from './ticketList.ts'

const ticket = (id: string, more: Partial<ListedTicket> = {}): ListedTicket => ({
  id,
  ticket_number: 1,
  subject: id,
  status: 'open',
  priority: 'medium',
  tags: [],
  assignee_id: null,
  snoozed_until: null,
  waiting_since: null,
  first_response_at: null,
  first_response_due: null,
  resolution_due: null,
  created_at: '2027-01-01T00:00:00Z',
  updated_at: '2027-01-01T00:00:00Z',
  contact: null,
  ...more,
})
const ids = (tickets: readonly ListedTicket[]) => tickets.map(({ id }) => id).join(' ')

it('puts first what presses without a deadline, then what is due next, then who waits longest', () => {
  const at = (hour: number) => `2027-01-01T0${hour}:00:00Z`
  const tickets = [
    ticket('solved', { status: 'resolved', resolution_due: at(1) }),
    ticket('silent'),
    ticket('waits', { waiting_since: at(2) }),
    ticket('longer', { waiting_since: at(1) }),
    ticket('urgent', { waiting_since: at(3), priority: 'urgent' }),
    ticket('answered', {
      first_response_at: at(1),
      first_response_due: at(1),
      resolution_due: at(8),
    }),
    ticket('due', { first_response_due: at(5) }),
    // The customer is awaited: nobody here is late.
    ticket('theirs', { status: 'pending', first_response_due: at(1) }),
  ]
  expect(ids(sortTickets(tickets, 'first'))).toBe(
    'urgent due answered longer waits silent theirs solved',
  )
})

it('shows each ticket where it belongs, and those of people who left as nobody’s', () => {
  const now = Date.parse('2027-01-01T12:00:00Z')
  const tickets = [
    ticket('mine', { assignee_id: 'ann' }),
    ticket('left', { assignee_id: 'gone' }),
    ticket('free'),
    ticket('later', { assignee_id: 'ann', snoozed_until: '2027-01-04T09:00:00Z' }),
    ticket('awake', { assignee_id: 'ben', snoozed_until: '2027-01-01T09:00:00Z' }),
  ]
  const reader = { userId: 'ann', agents: new Set(['ann', 'ben']), now }
  const shown = (more: object) => ids(filterTickets(tickets, { ...usualFilters, ...more }, reader))
  expect(shown({ whose: 'mine' })).toBe('mine')
  expect(shown({ whose: 'nobody' })).toBe('left free')
  expect(shown({ whose: 'snoozed' })).toBe('later')
  expect(shown({})).toBe('mine left free awake')
  expect(shown({ searchQuery: 'LATER' })).toBe('later')
})

it('reads the filters of a saved view, also as text, and counts those that say something', () => {
  const saved = { status: 'all', priority: 'high', searchQuery: '' }
  expect(countFilters(saved)).toBe(1)
  expect(countFilters(readTicketFilters(JSON.stringify(saved)))).toBe(1)
  expect(countFilters({ ...usualFilters, status: 'all' })).toBe(0)
})

it.each([
  ['On Mon, 4 Jan 2027 at 10:12, Ann Hill <ann@x.example> wrote:\n> Hello', 'Fine.'],
  ['Am 04.01.2027 um 10:12 schrieb Ann\nHill <ann@x.example>:\n\n> Hallo', 'Gut.'],
  ['El lun, 4 ene 2027 a las 10:12, Ann (<ann@x.example>) escribió:\n\n> Hola', 'Bien.'],
  ['2027年1月4日(月) 19:12 Ann <ann@x.example>:\n\n> こんにちは', 'まだ暗いです。'],
  ['-----Original Message-----\nFrom: Ann', 'Fine.'],
  ['From: Ann Hill <ann@x.example>\nSent: Monday\nTo: Zoe\n\nHello', 'Fine.'],
  ['De: Ann <ann@x.example>\nEnviado el: lunes\nPara: Zoe\n\nHola', 'Bien.'],
  ['Gesendet: Montag um 10:12 Uhr\nVon: Ann <ann@x.example>\n\nHallo', 'Gut.'],
  ['---- On Mon, 04 Jan 2027 10:12:00 +0100 Ann <ann@x.example> wrote ---\n\nHello', 'Fine.'],
  ['________________________________\nFrom: Ann <ann@x.example>\nSent: Monday\n\nHello', 'Fine.'],
  ['> Hello\n> you', 'Fine.'],
])('folds away what stands below an answer: %j', (earlier, own) => {
  expect(splitMail(`${own}\r\n\r\n${earlier}`)).toEqual({ text: own, earlier })
})

it.each([
  '> When does it come?\nOn Monday.\n> And the other?\nLater.',
  'Hi Ann,\n\nOn 04.01.27 at 10:12, Ann <ann@x.example> wrote:\n> When does it come?\n\nOn Monday.',
  'Hello,\nOn Monday I wrote:\nit is broken.',
  'My order:\n____________________\nA lamp.',
  '> Only\n> forwarded',
])('keeps an answer whole that isn’t above what it answers: %j', (text) => {
  expect(splitMail(text)).toEqual({ text, earlier: '' })
})

it('knows when Monday is, and takes no time that has passed', () => {
  const monday = snoozePresets.find(({ label }) => label === 'Monday')!
  const days = [3, 4, 5].map((day) => monday.at(new Date(2027, 0, day, 8)).getDate())
  expect(days).toEqual([4, 11, 11])
  const now = new Date(2027, 0, 4, 10)
  expect(momentAt('2027-01-04', '09:00', now)).toBeUndefined()
  expect(momentAt('2027-01-04', '', now)).toBeUndefined()
  expect(momentAt('2027-01-04', '11:30', now)).toEqual(new Date(2027, 0, 4, 11, 30))
})

it('makes addresses of titles', () => {
  const titles = ['Billing & Invoices!', 'Café menu', '?!', '返品・交換', 'كيف أدفع؟']
  expect(titles.map(slugOf)).toEqual(['billing-invoices', 'caf-menu', '', '返品-交換', 'كيف-أدفع'])
})

it('tells the history of a customer, the newest first', () => {
  const asked = {
    id: 'a',
    ticket_number: 7,
    subject: 'Lamp',
    priority: 'low',
    created_at: '2027-01-01T00:00:00Z',
    resolved_at: '2027-01-03T00:00:00Z',
    satisfaction_rating: 4,
  }
  const said = { id: 'm', ticket_id: 'a', body: 'Hi', created_at: '2027-01-02T00:00:00Z' }
  const events = contactHistory([asked], [said, { ...said, id: 'n', ticket_id: 'other' }])
  expect(events.map(({ id }) => id)).toEqual(['resolved-a', 'rated-a', 'msg-m', 'created-a'])
})

it('keeps what two people changed at the same time', () => {
  const tags = (now: string, seen: string, typed: string) =>
    mergeTags(now.split(' '), { seen: seen.split(' '), typed: typed.split(' ') }).join(' ')
  expect(tags('a b', 'a', 'a c c')).toBe('a b c')
  expect(tags('a b', 'a', 'c')).toBe('b c')
  expect(tags('b', 'a b', 'a b c')).toBe('b c')

  expect(restAfter('Hello', 'Hello')).toBe('')
  expect(restAfter('Hello', 'Hello\n\nOne more thing')).toBe('One more thing')
  expect(restAfter('Hello', 'Hallo')).toBe('Hallo')
})
