/*
 * Turns a row of a table file into a ticket for the database import. The field list names the
 * columns and checks their cells, and ticketOfFile then maps the record that was read with it:
 * '#7' gives the number 7, while no digits or a zero give null. An unknown status becomes
 * 'resolved' where there is a resolved time and 'open' otherwise, and an unknown priority becomes
 * 'medium'. A day without a time is read as noon by the local clock, because JavaScript takes a
 * bare date for midnight in UTC.
 */
import { isEmail } from '#lib/email.ts'
import { ticketChannels, ticketPriorities, ticketStatuses } from '#lib/support/ticket.ts'
import type { TableField } from '#lib/tables/fields.ts'
import type { TableRecord } from '#lib/tables/records.ts'
import { readTags } from '#lib/tagText.ts'
import { nameKey } from '#lib/text.ts'

/**
 * The limit itself still passes: with upTo(500), a text of length 500 gives undefined and one of
 * 501 gives the message.
 */
const upTo = (most: number) => (text: string) =>
  text.length > most ? `Longer than ${most} letters` : undefined

/**
 * The literal keys and kinds survive through "as const", and TicketRecord draws its types from
 * them, while satisfies still checks the shape of each entry.
 */
export const ticketFields = [
  {
    key: 'subject',
    label: 'Subject',
    required: true,
    headers: ['Title', 'Summary', 'Ticket subject'],
    check: upTo(500),
  },
  {
    key: 'number',
    label: 'Number',
    headers: ['ID', 'Ticket', 'Ticket ID', 'Ticket number', '#'],
    help: 'Kept where it is free.',
  },
  { key: 'status', label: 'Status' },
  { key: 'priority', label: 'Priority' },
  { key: 'channel', label: 'Channel', headers: ['Source', 'Via'], check: upTo(50) },
  {
    key: 'customer',
    label: 'Customer',
    headers: ['Requester', 'Name', 'Contact'],
    check: upTo(300),
  },
  {
    key: 'email',
    label: 'E-mail',
    headers: ['Email', 'Requester email', 'Customer email'],
    // Blanks around an address don't make it fail.
    check: (text: string) => (isEmail(text.trim()) ? undefined : 'This is no e-mail address'),
  },
  { key: 'agent', label: 'Agent', headers: ['Assignee', 'Assigned to', 'Owner'] },
  { key: 'tags', label: 'Tags', headers: ['Labels'], check: upTo(2000) },
  { key: 'created', label: 'Created', kind: 'moment', headers: ['Created at', 'Opened'] },
  {
    key: 'resolved',
    label: 'Resolved',
    kind: 'moment',
    headers: ['Resolved at', 'Solved at', 'Closed at'],
  },
  {
    key: 'rating',
    label: 'Rating',
    kind: 'number',
    headers: ['Satisfaction'],
    // 4 passes, while 0, 6 and 4.5 get the message.
    check: (value: number) =>
      Number.isInteger(value) && value >= 1 && value <= 5
        ? undefined
        : 'A rating goes from 1 to 5.',
  },
  { key: 'description', label: 'Description', headers: ['Message', 'Body'], check: upTo(20_000) },
] as const satisfies TableField[]

export type TicketRecord = TableRecord<(typeof ticketFields)[number]>

/**
 * After nameKey, each run of blanks and hyphens becomes one underscore, so that 'on hold' and
 * 'on-hold' both end as 'on_hold'.
 */
const keyOf = (text = '') => nameKey(text).replace(/[\s-]+/g, '_')
/**
 * Other words for the same thing. The keys have to be written as keyOf leaves them, or the lookup
 * misses them.
 */
const other: Readonly<Record<string, string>> = {
  solved: 'resolved',
  hold: 'on_hold',
  normal: 'medium',
}
/**
 * A word is first exchanged through the list above and then looked up, so 'solved' finds
 * 'resolved'. One that fits no name gives undefined, and the caller chooses what to use instead.
 */
const oneOf = <Name extends string>(names: readonly Name[], text: string | undefined) => {
  const key = keyOf(text)
  return names.find((name) => name === (other[key] ?? key))
}
export const statusNamed = (text: string | undefined) => oneOf(ticketStatuses, text)
export const priorityNamed = (text: string | undefined) => oneOf(ticketPriorities, text)

/** Written by the clock of whoever brings the file, as it was when it was saved. */
const momentOf = (written: string | null | undefined): string | null =>
  written ? new Date(written.length === 10 ? `${written}T12:00` : written).toISOString() : null

/** A row of a file as the database takes it. */
export const ticketOfFile = (
  { values }: TicketRecord,
  agentOf: (name: string) => string | undefined,
) => ({
  subject: values.subject,
  number: Number(/\d+/.exec(values.number ?? '')?.[0] ?? 0) || null,
  status: statusNamed(values.status) ?? (values.resolved ? 'resolved' : 'open'),
  priority: priorityNamed(values.priority) ?? 'medium',
  channel: oneOf(ticketChannels, values.channel) ?? 'other',
  contact: { name: values.customer ?? '', email: values.email ?? '' },
  assignee_id: (values.agent && agentOf(values.agent)) || null,
  tags: readTags(values.tags ?? ''),
  created_at: momentOf(values.created),
  resolved_at: momentOf(values.resolved),
  rating: values.rating ?? null,
  description: values.description ?? '',
})
