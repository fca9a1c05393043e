import { defineRecords } from '#core/data/records.ts'
import {
  defineRegister,
  type Entry,
  type FieldChoice,
  type Register,
  type RegisterField,
  type RegisterRecords,
} from '#core/registers/register.ts'
import { type Module, type ModuleField, type Right, statusTone, wordsOf } from './module.ts'
import type { Me } from './people.ts'

export interface ModuleEntry extends Entry {
  status?: string
  [column: string]: unknown
}

export interface Choices {
  people: readonly FieldChoice[]
  departments: readonly FieldChoice[]
  courses: readonly FieldChoice[]
  /** In which currency somebody is paid. */
  paidIn?: (personId: string) => string
}

/** Who decides on records of a kind. */
export const decides = (right: Right, me: Me): boolean =>
  right === 'cases' || right === 'private'
    ? me.handles_cases
    : right === 'pay'
      ? me.edits_pay
      : me.is_hr

const writtenByPeople: readonly Right[] = ['booked', 'own', 'private', 'asked', 'given', 'cases']

/** Whether somebody may add records of a kind, if only about themselves. */
export const mayAdd = (right: Right, me: Me): boolean =>
  decides(right, me) || (me.person_ids.length > 0 && writtenByPeople.includes(right))

/** Whether a kind of record has anything to show them; the database shows no more than is theirs. */
export const mayOpen = (right: Right, me: Me): boolean =>
  /shared|notices|booked/.test(right) ||
  decides(right, me) ||
  (right === 'pay' && me.sees_pay) ||
  (right !== 'hr' && me.person_ids.length > 0)

/** The records behind a kind, with what is said of a change. */
export const recordsSaying = (module: Module, updated: string) =>
  defineRecords({
    // Any of them: the columns named here are those that all have.
    table: module.table as 'crewden_goals',
    key: module.table.replaceAll('_', '-'),
    scope: 'workspace_id',
    order: [['created_at', module.newestLast ? 'asc' : 'desc']],
    messages: {
      added: module.messages.added,
      updated,
      removed: 'Deleted',
      refused: 'Update failed',
    },
    // Somebody moves on or leaves with them.
    alsoChanges: /transfers|separations/.test(module.table)
      ? ['crewden_employees', 'crewden_salaries', 'sharewick_crewden_sync_events']
      : [],
  })

const recordsOf = new Map<Module, ReturnType<typeof recordsSaying>>()

/** The same for everyone who shows them. */
export function moduleRecords(module: Module) {
  const known = recordsOf.get(module)
  if (known) return known
  const own = recordsSaying(module, module.messages.changed ?? 'Saved')
  const moved = recordsSaying(module, 'Status updated')
  const records: typeof own = {
    ...own,
    update: (row, expected) => ('status' in row ? moved : own).update(row, expected),
  }
  recordsOf.set(module, records)
  return records
}

/** A kind of record as this person sees it: their choices, their steps, and what the list shows at first. */
export function asRegister(module: Module, me: Me, choices: Choices): Register<ModuleEntry> {
  const { right, people, statuses } = module
  const [subject] = people
  const isDecider = decides(right, me)
  const own = new Set(me.person_ids)
  const judged = new Set(me.judged)
  /** Whoever decides does so on others; everyone else changes what is still theirs to change. */
  const isOpen = (row: ModuleEntry) => {
    const about = subject ? String(row[subject] ?? '') : ''
    if (isDecider && (!judged.has(about) || /shared|notices/.test(right))) return true
    // A draft is its writer's to go on with, and to share.
    if (right === 'given' && statuses && row.status === firstStatus)
      return own.has(String(row[people[1] ?? ''] ?? ''))
    if (!own.has(about)) return false
    return right === 'asked' ? row.status === firstStatus : /booked|own|private/.test(right)
  }
  const firstStatus = Object.keys(statuses ?? {})[0]
  const isMoved = isDecider || /booked|own|private|given/.test(right)

  let shown = 0
  const fields = (module.fields as readonly ModuleField[])
    .filter(({ byHr }) => isDecider || !byHr)
    .map((field): RegisterField<ModuleEntry> => {
      const { from, byHr: _, ...rest } = field
      const isAside = rest.kind === 'long' || rest.kind === 'flag'
      const list = rest.list ?? (!isAside && shown++ < 7 ? true : 'more')
      // People ask, book and write for themselves.
      const isMe = field.key === (right === 'given' ? people[1] : subject) && own.size > 0
      return {
        ...(rest as unknown as RegisterField<ModuleEntry>),
        list,
        ...(from && { choices: choices[from] }),
        ...(from === 'courses' &&
          choices.courses.length === 0 && { help: 'HR hasn’t added a course yet.' }),
        ...(from === 'people' && { lost: 'Somebody who left' }),
        ...(isMe &&
          !isDecider && { choices: choices.people.filter(({ value }) => own.has(value)) }),
        ...(isMe && (!isDecider || /booked|notices/.test(right)) && { initial: me.person_ids[0] }),
        ...(field.key === 'currency' && { initial: me.currency }),
        // A pay run passes over what was agreed in another currency than its own.
        ...(field.key === 'currency' &&
          right === 'pay' &&
          subject &&
          choices.paidIn && { follows: { key: subject, as: choices.paidIn } }),
      }
    })

  // The currency of a new amount; the database writes it, and each record keeps its own.
  if (fields.some(({ kind }) => kind === 'money') && !fields.some(({ key }) => key === 'currency'))
    fields.push({
      key: 'currency',
      label: 'Currency',
      list: false,
      form: false,
      initial: (me.person_ids[0] && choices.paidIn?.(me.person_ids[0])) ?? me.currency,
      ...(subject && choices.paidIn && { follows: { key: subject, as: choices.paidIn } }),
    })

  return defineRegister<ModuleEntry>({
    id: module.table.replace('crewden_', 'crew-'),
    noun: module.noun,
    plural: module.plural,
    icon: module.icon,
    // The page says it above the list.
    hint: '',
    refusal: module.messages.refused,
    records: moduleRecords(module) as unknown as RegisterRecords<ModuleEntry>,
    fields,
    isLong: true,
    isReadable: true,
    // Somebody's own among a million entries are found by who they are about.
    ...(module.isLong &&
      !isDecider &&
      subject && { only: { [subject]: me.person_ids[0] } as Partial<ModuleEntry> }),
    isOpen,
    decidedOn: ['updated_at'],
    statuses: statuses && {
      column: 'status',
      values: Object.fromEntries(
        Object.entries(statuses).map(([status, { verb, ...step }]) => [
          status,
          {
            ...(step as object),
            label: wordsOf(status),
            tone: statusTone(status),
            ...(isMoved && verb && { verb }),
          },
        ]),
      ),
    },
  })
}
