/*
 * Decides which extra buttons a record gets, by its table, its present values and the user's
 * rights. `rowActions` covers work on the record, such as pinning, verifying or repaying;
 * `ownActions` covers the confirmation by the person concerned that they have read it. Both only
 * build commands, and nothing is written until one is run. Since the conditions read the row, a
 * button disappears or changes its label once the row has been read again.
 */
import { Check, Coins, Copy, Pin, PinOff } from 'lucide-react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import type { Command } from '#core/ui/commands.ts'
import { decides, type ModuleEntry, moduleRecords } from '../records/asRegister.ts'
import type { Module } from '../records/module.ts'
import type { Me } from '../records/people.ts'

/** What can be done with a record beside its statuses, by the table it stands in. */
export function rowActions(module: Module, row: ModuleEntry, me: Me): Command[] {
  const isDecider = decides(module.right, me)
  // Builds a command that sets fixed values on this row. The label is part of the id, so two
  // commands on one row need different labels.
  const change = (label: string, values: object, icon = Check): Command => ({
    id: `${module.table}.${label}.${row.id}`,
    label,
    icon,
    run: () => moduleRecords(module).update({ id: row.id, ...values } as never),
  })
  // Prepared for any table, but returned only for those that have pins. It offers the opposite of
  // the present state.
  const pin = row.is_pinned
    ? change('Unpin', { is_pinned: false }, PinOff)
    : change('Pin', { is_pinned: true }, Pin)
  switch (module.table) {
    case 'crewden_notice_board':
      return isDecider ? [pin] : []
    // Notes can be pinned whether or not the user is a decider. "Done" is added only while a
    // follow-up date is set and not yet completed.
    case 'crewden_employee_notes':
      return row.follow_up_date && !row.follow_up_completed
        ? [pin, change('Done', { follow_up_completed: true })]
        : [pin]
    case 'crewden_wellness':
      return isDecider
        ? [change(row.needs_followup ? 'Unmark' : 'Flag', { needs_followup: !row.needs_followup })]
        : []
    // The button goes once `verified_at` has a value, so verifying cannot be repeated or undone
    // from here. The moment comes from the user's own clock, written in UTC.
    case 'crewden_skills':
      return isDecider && !row.verified_at
        ? [change('Verify', { verified_at: new Date().toISOString() })]
        : []
    case 'crewden_document_templates':
      return [
        {
          id: `template.copy.${row.id}`,
          label: 'Duplicate',
          icon: Copy,
          run: () =>
            write({
              run: async () => {
                const { name, category, description, content, workspace_id } = row
                // Only these columns are taken over. The id is left out, as inserting it again
                // would collide with the original, and the remaining columns get whatever the
                // database sets for a new row.
                const copy = {
                  name: `${name} (Copy)`,
                  category,
                  description,
                  content,
                  workspace_id,
                }
                const rows = supabase.from('crewden_document_templates')
                // Supabase reports a failed insert in its result instead of throwing, so the
                // result has to go through `dataOf` and not be dropped.
                dataOf(await rows.insert(copy as never))
              },
              changes: ['crewden_document_templates'],
              success: 'Template duplicated',
              failure: 'Failed to duplicate',
            }),
        },
      ]
    case 'crewden_loans':
      // `Number` also accepts a balance that arrives as text. At 0 there is nothing left to repay
      // and the button is gone, even if the status is still `active`.
      return isDecider && row.status === 'active' && Number(row.outstanding_balance) > 0
        ? [
            {
              id: `loan.repay.${row.id}`,
              label: 'Instalment paid',
              icon: Coins,
              run: () =>
                write({
                  // Only the loan's id is sent: the amount of the instalment is left to the
                  // database function.
                  run: () => callDatabase('crewden_repay_loan', { p_id: row.id }),
                  changes: ['crewden_loans'],
                  success: 'Instalment noted',
                }),
            },
          ]
        : []
    default:
      return []
  }
}

/** What only the person themselves can do: say that they have read what asks for it. */
export function ownActions(module: Module, row: ModuleEntry, me: Me): Command[] {
  // Both kinds of confirmation share this button and differ only in the database function they
  // call.
  const confirm = (run: () => Promise<unknown>): Command[] => [
    {
      id: `${module.table}.read.${row.id}`,
      label: 'I have read this',
      run: () =>
        write({ run, changes: [module.table, 'crewden_acknowledgments'], success: 'Acknowledged' }),
    },
  ]
  if (module.table === 'crewden_warnings') {
    // A warning is confirmed only by the employee it is about, and only while it is `active`.
    // `person_ids` is a list, as one user may stand for several person records.
    const isOpen = row.status === 'active' && me.person_ids.includes(String(row.employee_id))
    return isOpen
      ? confirm(() => callDatabase('crewden_acknowledge_warning', { p_id: row.id }))
      : []
  }
  // Notices and policies ask everybody who has a person record, until their id is in
  // `me.acknowledged`. A row without a status counts as published, so a table lacking that column
  // is not shut out, while a row with another status, such as a draft, asks nobody.
  const isAsked =
    row.requires_acknowledgment &&
    /notice_board|policies/.test(module.table) &&
    (row.status ?? 'published') === 'published' &&
    me.person_ids.length > 0 &&
    !me.acknowledged.includes(row.id)
  return isAsked
    ? confirm(() => callDatabase('crewden_acknowledge', { p_table: module.table, p_id: row.id }))
    : []
}
