/*
 * Shows the events of a workspace as a register, each with its count, its last arrival and its
 * automations. The events and their figures come from two queries, which useCountedEvents joins by
 * key before the register sees them. Events can be added and removed here, but not changed.
 */
import { useQuery } from '@tanstack/react-query'
import { Radio } from 'lucide-react'
import { useMemo } from 'react'
import type { Row } from '#core/data/client.ts'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { relativeTime } from '../parts/relativeTime.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { customEvents, eventFigures } from './events.ts'

type CountedEvent = Row<'heraldo_custom_events'> & {
  total: number
  last_at: string | null
  automations: number
}

/** The events with what came in of each. */
function useCountedEvents(workspaceId: string | null | undefined) {
  const list = customEvents.useList(workspaceId)
  // Loads apart from the list, so events show at once with zeros and get their figures later.
  const { data: figures } = useQuery(eventFigures(workspaceId ?? undefined))
  // The order of the spreads matters: zeros first, figures last. An event with no figures keeps
  // total 0 and last_at null, while one with figures has the zeros replaced.
  const data = useMemo(() => {
    const byKey = new Map(figures?.map((one) => [one.key, one]))
    return list.query.data?.map(
      (event): CountedEvent => ({
        total: 0,
        last_at: null,
        automations: 0,
        ...event,
        ...byKey.get(event.key),
      }),
    )
  }, [list.query.data, figures])
  // rows is an empty list while loading, but query.data stays undefined, so loading can be told
  // from having no events.
  return { ...list, rows: data ?? [], query: { ...list.query, data } }
}

const register = defineRegister<CountedEvent>({
  id: 'custom-event',
  noun: 'event',
  icon: Radio,
  hint: 'What your shop or app reports of its customers: a purchase, a trial. Automations begin and end with them. One that is reported for the first time adds itself.',
  records: { ...customEvents, useList: useCountedEvents, usePages: undefined },
  canChange: false,
  removal: 'What came in stays, with its revenue.',
  fields: [
    { key: 'name', label: 'Name', required: true },
    {
      key: 'key',
      label: 'Reported as',
      required: true,
      help: 'Small letters with dots, such as purchase.completed.',
      // Each part between dots needs at least one character: "purchase.completed" and "trial_2"
      // pass, "Purchase", "a..b" and ".a" don't.
      check: (key) =>
        /^[a-z0-9_]+(\.[a-z0-9_]+)*$/.test(key)
          ? undefined
          : 'Only small letters, digits and "_", parted by dots.',
      cell: ({ key }) => <code className="text-xs">{key}</code>,
    },
    { key: 'description', label: 'Description', kind: 'long' },
    { key: 'total', label: 'Came in', kind: 'number', form: false, width: 100 },
    {
      key: 'last_at',
      label: 'Last time',
      form: false,
      width: 110,
      // An event that never came in has null here and shows a dash.
      cell: ({ last_at }) => relativeTime(last_at),
    },
    { key: 'automations', label: 'Automations', kind: 'number', form: false, width: 110 },
  ],
})

/** The kinds of events that programs report. */
export default function CustomEventList() {
  const { workspaceId, canEdit } = useMarketing()
  return <RegisterView register={register} scopeId={workspaceId} canEdit={canEdit} />
}
