/*
 * Defines which columns each import takes: their keys, labels, other headings, kinds and checks.
 * The dialogs and the template read the lists through fieldsOf, while planImport derives its
 * record types from the lists themselves. A check returns the reason for refusing a cell, or
 * undefined when the cell is fine. What only the CRM can settle, such as a stage or an owner, has
 * no check here and is left to the planners.
 */
import { writeFigure } from '#core/ui/notation.ts'
import { findCurrency } from '#lib/currency.ts'
import { isOfOurTime } from '#lib/day.ts'
import { isEmail } from '#lib/email.ts'
import type { TableField } from '#lib/tables/fields.ts'

export const importEntities = ['contacts', 'deals', 'activities'] as const
/**
 * Derived from the list above, so a name added there also needs its entries in fieldsOf and nounOf
 * before this compiles.
 */
export type ImportEntity = (typeof importEntities)[number]

/**
 * Zero passes and so does 999,999,999,999,999, while 1e15 itself is refused. NaN fails both
 * comparisons and is refused as too much.
 */
const isValue = (value: number) =>
  value < 0 ? 'A value can’t be below zero.' : value < 1e15 ? undefined : 'This is too much.'
// Taken for the workspace's own, 100,000 kr would become $100,000.
const isCurrency = (code: string) =>
  findCurrency(code.trim()) ? undefined : 'No currency code, like USD'
/** One text that is too long to be stored would keep the whole file out. */
const upTo = (most: number) => (text: string) =>
  text.length > most ? `Longer than ${writeFigure(most)} letters` : undefined
/**
 * Blanks around an address don't matter to its form, but they count towards the 500 letters.
 */
const isAddress = (email: string) =>
  isEmail(email.trim()) ? upTo(500)(email) : 'This is no e-mail address'
// What some programs write for "no day" would keep the whole file out.
const isDay = (day: string) => (isOfOurTime(day) ? undefined : 'No day of our time')
/**
 * Contacts and deals share these headings, so a change here affects both.
 */
const company = ['Account', 'Organisation', 'Organization', 'Organization name', 'Company name']

/**
 * No column is required, because planContacts can make a name from several: "Ida" and "Mill" in
 * the first and last name give "Ida Mill", and an address alone serves as the name.
 */
export const contactFields = [
  {
    key: 'name',
    label: 'Name',
    headers: ['Full name', 'Contact', 'Contact name', 'Person'],
    check: upTo(500),
  },
  { key: 'firstName', label: 'First name', headers: ['Given name'], check: upTo(200) },
  { key: 'lastName', label: 'Last name', headers: ['Surname', 'Family name'], check: upTo(200) },
  {
    key: 'email',
    label: 'Email',
    headers: ['E-mail', 'Email address', 'Mail', 'E-mail address'],
    check: isAddress,
  },
  {
    key: 'phone',
    label: 'Phone',
    headers: ['Mobile', 'Telephone', 'Tel', 'Phone number'],
    check: upTo(200),
  },
  { key: 'company', label: 'Company', headers: company, check: upTo(500) },
  { key: 'tags', label: 'Tags', help: 'Parted by commas or semicolons.', check: upTo(2000) },
  {
    key: 'created',
    label: 'Created',
    kind: 'day',
    check: isDay,
    headers: ['Create date', 'Contact created', 'Created at', 'Created on', 'Since'],
  },
] as const satisfies TableField[]

/**
 * The keys and their order appear in the text by which planDeals knows a row again. Renaming or
 * moving one changes that text, and rows brought in before would count as new; a new field needs
 * the treatment that planDeals gives to empty labels. Probability has no check since planDeals
 * rounds it and holds it between 0 and 100, so 140 becomes 100.
 */
export const dealFields = [
  {
    key: 'title',
    check: upTo(500),
    label: 'Title',
    required: true,
    headers: ['Deal', 'Deal name', 'Deal title', 'Name', 'Opportunity', 'Opportunity name'],
  },
  {
    key: 'value',
    label: 'Value',
    kind: 'number',
    headers: ['Amount', 'Deal value'],
    check: isValue,
  },
  { key: 'currency', label: 'Currency', headers: ['Deal currency'], check: isCurrency },
  { key: 'stage', label: 'Stage', headers: ['Deal stage'] },
  {
    key: 'owner',
    label: 'Owner',
    headers: ['Deal owner', 'Responsible', 'Sales rep', 'Assigned to', 'Opportunity owner'],
    help: 'The e-mail address or name of a colleague. Without it, the deals are yours.',
  },
  { key: 'companyName', label: 'Company', headers: company, check: upTo(500) },
  {
    key: 'contactName',
    label: 'Contact name',
    headers: ['Contact', 'Contact person', 'Person'],
    check: upTo(500),
  },
  {
    key: 'contactEmail',
    label: 'Contact email',
    headers: ['Email', 'E-mail', 'Mail'],
    check: upTo(500),
  },
  { key: 'priority', label: 'Priority', help: 'Low, medium, high or urgent.' },
  { key: 'probability', label: 'Probability', kind: 'number', headers: ['Probability (%)'] },
  { key: 'outcome', label: 'Outcome', headers: ['Status'], help: 'Open, won or lost.' },
  {
    key: 'outcomeReason',
    check: upTo(500),
    label: 'Reason',
    headers: ['Lost reason', 'Closed lost reason', 'Outcome reason'],
  },
  { key: 'source', label: 'Source', headers: ['Lead source', 'Original source'] },
  {
    key: 'expectedCloseDate',
    label: 'Expected close',
    kind: 'day',
    check: isDay,
    headers: ['Close date', 'Expected close date'],
  },
  {
    key: 'created',
    label: 'Created',
    kind: 'day',
    check: isDay,
    headers: ['Deal created', 'Create date'],
  },
  {
    key: 'closed',
    label: 'Closed',
    kind: 'day',
    check: isDay,
    headers: ['Won time', 'Lost time', 'Closed at', 'Deal closed on'],
  },
  { key: 'labels', label: 'Labels', headers: ['Label'], help: 'Such as Hot or Renewal.' },
  { key: 'notes', label: 'Notes', headers: ['Description'], check: upTo(200000) },
] as const satisfies TableField[]

/**
 * A type that matches none of the logged ones becomes a task. One filled completed cell changes
 * the whole file: past calls and meetings without one then stay open. Both moments enter a row's
 * key by their day only.
 */
export const activityFields = [
  {
    key: 'title',
    label: 'Title',
    required: true,
    headers: ['Subject', 'Activity'],
    check: upTo(1000),
  },
  {
    key: 'type',
    label: 'Type',
    headers: ['Activity type'],
    help: 'Call, email, meeting, task or note.',
  },
  { key: 'deal', label: 'Deal', headers: ['Deal title', 'Deal name', 'Opportunity'] },
  {
    key: 'description',
    label: 'Description',
    headers: ['Notes', 'Body', 'Note'],
    check: upTo(100000),
  },
  {
    key: 'scheduledAt',
    label: 'Scheduled',
    kind: 'moment',
    check: isDay,
    headers: ['Date', 'Due', 'Due date', 'Scheduled at'],
  },
  {
    key: 'completed',
    label: 'Completed',
    kind: 'moment',
    check: isDay,
    headers: ['Done', 'Completed at', 'Marked as done time'],
    help: 'Without it, calls, mails, meetings and notes of the past count as done.',
  },
] as const satisfies TableField[]

/**
 * The wider type drops the literal keys, so code that needs typed values uses the lists above.
 */
export const fieldsOf: Record<ImportEntity, readonly TableField[]> = {
  contacts: contactFields,
  deals: dealFields,
  activities: activityFields,
}
/**
 * Singular forms, for counted to make plural. Its "activitys" is put right where the text is
 * built.
 */
export const nounOf: Record<ImportEntity, string> = {
  contacts: 'contact',
  deals: 'deal',
  activities: 'activity',
}
