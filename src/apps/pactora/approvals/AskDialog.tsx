/*
 * Asks people to approve a contract, showing first which chain it takes, if any. The route is read
 * from the database for this contract; its steps are only displayed, and just the people chosen by
 * hand, who come after it, are sent with the request.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { PeopleInput } from '#core/talk/PeopleInput.tsx'
import { usePeople } from '#core/talk/usePeople.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FieldGroup } from '#core/ui/FieldGroup.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { readObject, readText } from '#lib/read.ts'
import { usePactora } from '../parts/usePactora.ts'
import type { Contract } from '../records/contracts.ts'
import { createApproval } from './approvals.ts'
import { readSteps } from './chains.ts'

/** The chain that a contract takes, if any. */
const routeOf = ({ id, revision }: Contract) =>
  tableQuery({
    key: ['pactora-contract-route', id, revision],
    tables: ['pactora_approval_chains', 'pactora_contracts'],
    // The database picks the route; only the contract's id is sent. The revision is part of the
    // query's key, so a changed contract, which may fall under another chain, is looked up anew.
    read: async () => {
      const route = readObject(await callDatabase('contract_route', { p_contract_id: id }))
      return { name: readText(route.name, ''), steps: readSteps(route.steps) }
    },
  })

export function AskDialog({ contract, onClose }: { contract: Contract; onClose: () => void }) {
  const { userId } = usePactora()
  const { data: route } = useQuery(routeOf(contract))
  const [people, setPeople] = useState<string[]>([])
  const [dueDate, setDueDate] = useState<Day | null>(null)
  const person = usePeople(route?.steps.flatMap(({ approver_ids }) => approver_ids) ?? [])
  // A route counts as present once it has a name. While it loads this is false too, so canSubmit
  // also checks that the route is known.
  const hasRoute = Boolean(route?.name)
  // Nothing can be sent before the route has been read, or if reading it failed. With a route,
  // choosing people is optional; without one, at least one is needed. The reader and the
  // contract's writers can't be chosen. A step reads “A and B” if all must approve, otherwise “A
  // or B”.
  return (
    <FormDialog
      title="Ask for approval"
      description="They approve the contract as it stands now. If it changes, they are asked anew."
      submitLabel="Ask"
      size="sm"
      canSubmit={route !== undefined && (hasRoute || people.length > 0)}
      onSubmit={() => createApproval(contract.id, people, dueDate)}
      onClose={onClose}
    >
      {route && hasRoute && (
        <Notice title={`It goes by “${route.name}”`}>
          <ol className="list-decimal pl-4">
            {route.steps.map(({ approver_ids, approval_type }, i) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: steps are told apart by their place.
              <li key={i}>
                {approver_ids
                  .map((id) => person(id).name)
                  .join(approval_type === 'all' ? ' and ' : ' or ')}
              </li>
            ))}
          </ol>
        </Notice>
      )}
      <FieldGroup label={hasRoute ? 'And after them' : 'Who approves it'} optional={hasRoute}>
        <PeopleInput
          aria-label="Add an approver"
          value={people}
          onChange={setPeople}
          without={[userId ?? null, ...contract.writers]}
        />
      </FieldGroup>
      <Field label="Until" optional className="col-span-2">
        <DatePicker min={localToday()} value={dueDate} onValueChange={setDueDate} />
      </Field>
    </FormDialog>
  )
}
