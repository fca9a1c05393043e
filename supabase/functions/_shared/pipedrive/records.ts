/** How records of Pipedrive are written here. Times there are UTC without saying so. */
import { readDay } from '#lib/day.ts'
import { companyIdFromName } from '#lib/deals/names.ts'
import { type JsonObject, readList, readNumber, readObject, readText } from '#lib/read.ts'
import { plainText } from '../mail/plainText.ts'

export interface OutsideRow {
  id: string
  values: JsonObject
}

const momentOf = (value: unknown): string | null => {
  const text = readText(value, '').replace(' ', 'T')
  const at = text && Date.parse(/Z|[+-]\d\d:?\d\d$/.test(text) ? text : `${text}Z`)
  return at ? new Date(at).toISOString() : null
}
const idOf = (record: JsonObject) => String(record.id ?? '')
/** Some lists hold a linked record itself, others its id alone. */
export const linkOf = (value: unknown): string => {
  const { value: id, id: own } = readObject(value)
  return String(id ?? own ?? (typeof value === 'object' ? '' : (value ?? '')))
}
const firstOf = (list: unknown): string => {
  const held = readList(list)
  const main = held.find((each) => readObject(each).primary === true) ?? held[0]
  return readText(typeof main === 'string' ? main : readObject(main).value, '').trim()
}

export const pipelineRow = (record: JsonObject): OutsideRow => ({
  id: idOf(record),
  values: {
    name: readText(record.name, '') || 'Pipedrive',
    position: readNumber(record.order_nr, 0) + 100,
  },
})

const colors = ['#64748b', '#3b82f6', '#8b5cf6', '#f59e0b', '#ec4899', '#14b8a6', '#10b981']

export const stageRow = (record: JsonObject, pipelineId: string): OutsideRow => {
  const position = readNumber(record.order_nr, 0)
  return {
    id: idOf(record),
    values: {
      pipeline_id: pipelineId,
      name: readText(record.name, '') || 'Stage',
      position,
      color: colors[position % colors.length],
    },
  }
}

export const contactRow = (record: JsonObject): OutsideRow => {
  const company = readText(record.org_name, '') || readText(readObject(record.org_id).name, '')
  return {
    id: idOf(record),
    values: {
      name: readText(record.name, '').slice(0, 500),
      email: firstOf(record.email).slice(0, 500),
      phone: firstOf(record.phone).slice(0, 200),
      company: company.slice(0, 500),
      company_id: companyIdFromName(company) ?? null,
    },
  }
}

/** Companies there have currencies of their own, too: taken for dollars, they would count in every sum. */
const currencyOf = (value: unknown): string => {
  const code = readText(value, '').trim().toUpperCase()
  return /^[A-Z]{3}$/.test(code) ? code : 'USD'
}

interface Linked {
  stageId: string
  pipelineId: string
  contactId: string | undefined
  ownerId: string | undefined
}

export function dealRow(record: JsonObject, linked: Linked): OutsideRow {
  const { status } = record
  const outcome = status === 'won' || status === 'lost' ? status : 'open'
  const company = readText(record.org_name, '') || readText(readObject(record.org_id).name, '')
  const person = readObject(record.person_id)
  const closed =
    momentOf(outcome === 'won' ? record.won_time : record.lost_time) ?? momentOf(record.close_time)
  const probability = readNumber(record.probability, 50)
  return {
    id: idOf(record),
    values: {
      pipeline_id: linked.pipelineId,
      stage_id: linked.stageId,
      title: readText(record.title, '').trim().slice(0, 500) || 'Untitled Deal',
      value: Math.max(0, readNumber(record.value, 0)),
      currency: currencyOf(record.currency),
      contact_id: linked.contactId ?? null,
      contact_name: (readText(record.person_name, '') || readText(person.name, '')).slice(0, 500),
      contact_email: firstOf(person.email).slice(0, 500),
      company_name: company.slice(0, 500),
      company_id: companyIdFromName(company) ?? null,
      owner_id: linked.ownerId ?? null,
      outcome,
      outcome_reason: readText(record.lost_reason, '') || null,
      probability: outcome === 'won' ? 100 : outcome === 'lost' ? 0 : Math.round(probability),
      expected_close_date: readDay(record.expected_close_date) ?? null,
      created_at: momentOf(record.add_time) ?? new Date().toISOString(),
      stage_entered_at: momentOf(record.stage_change_time) ?? momentOf(record.add_time),
      closed_at: outcome === 'open' ? null : closed,
      is_imported: true,
    },
  }
}

const types: Record<string, string> = {
  call: 'call',
  email: 'email',
  meeting: 'meeting',
  lunch: 'meeting',
}

export function activityRow(record: JsonObject, dealId: string): OutsideRow {
  const day = readDay(record.due_date)
  const time = /^\d\d:\d\d/.exec(readText(record.due_time, ''))?.[0] ?? '12:00'
  const at = (day && momentOf(`${day} ${time}`)) ?? momentOf(record.add_time)
  return {
    id: idOf(record),
    values: {
      deal_id: dealId,
      type: types[readText(record.type, '')] ?? 'task',
      title: readText(record.subject, '').slice(0, 1000) || 'Untitled',
      description: plainText(readText(record.note, '')).slice(0, 100_000),
      scheduled_at: at,
      completed_at: record.done === true ? (momentOf(record.marked_as_done_time) ?? at) : null,
    },
  }
}

export function noteRow(record: JsonObject, dealId: string): OutsideRow {
  const text = plainText(readText(record.content, ''))
  const at = momentOf(record.add_time)
  return {
    id: `note-${idOf(record)}`,
    values: {
      deal_id: dealId,
      type: 'note',
      title: text.split('\n')[0]?.slice(0, 120) || 'Note',
      description: text.slice(0, 100_000),
      scheduled_at: at,
      completed_at: at,
    },
  }
}
