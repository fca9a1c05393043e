import { CalendarDays } from 'lucide-react'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { localToday } from '#lib/day.ts'
import { CompanyChoice } from '../parts/CompanyChoice.tsx'
import { optionsOf } from '../records/choices.ts'
import { useDealFlowState } from '../records/dealFlow.ts'
import { type EventEntry, eventEntries } from '../records/entries.ts'

const kinds = ['Demo Day', 'Conference', 'Dinner', 'Pitch Event', 'Annual Meeting', 'Other']

/** Where the fund meets founders and other investors. */
const events = defineRegister<EventEntry>({
  id: 'purselo-event',
  noun: 'event',
  icon: CalendarDays,
  hint: 'Demo days, conferences and dinners: where you meet founders before others do.',
  records: eventEntries,
  isReadable: true,
  fields: [
    { key: 'title', label: 'Event', required: true, isWide: true },
    {
      key: 'kind_of',
      label: 'Kind',
      kind: 'choice',
      choices: optionsOf(kinds),
      initial: 'Demo Day',
      isKept: true,
      width: 140,
    },
    { key: 'date', label: 'Day', kind: 'day', required: true, initial: localToday, width: 120 },
    { key: 'time', label: 'Time', kind: 'time', width: 90 },
    { key: 'place', label: 'Place' },
    { key: 'company_id', label: 'Company', list: false, input: CompanyChoice },
    { key: 'notes', label: 'Notes', kind: 'long', list: false },
  ],
})

export default function Events() {
  const { workspaceId, canEdit } = useDealFlowState()
  return <RegisterView register={events} scopeId={workspaceId} canEdit={canEdit} />
}
