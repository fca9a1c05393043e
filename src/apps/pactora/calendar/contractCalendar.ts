/*
 * Loads the dated contract events around one month and counts those within it. The hook keeps the
 * current month as a day, windowOf widens it to a range, and the range is part of the query key,
 * so another month is another query.
 */
import { useQuery } from '@tanstack/react-query'
import { BellRing, CalendarX, ListTodo, Play } from 'lucide-react'
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import type { Icon } from '#core/ui/icon.ts'
import { addDays, addMonths, type Day, localToday } from '#lib/day.ts'
import { usePactora } from '../parts/usePactora.ts'

export const calendarEventTypes = {
  start: { label: 'Starts', color: '#10b981', icon: Play },
  expiration: { label: 'Expires', color: '#ef4444', icon: CalendarX },
  renewal_deadline: { label: 'Notice ends', color: '#f59e0b', icon: BellRing },
  obligation: { label: 'Obligations', color: '#3b82f6', icon: ListTodo },
} satisfies Record<string, { label: string; color: string; icon: Icon }>

export type CalendarEventType = keyof typeof calendarEventTypes

export interface ContractCalendarEvent {
  id: string
  date: Day
  type: CalendarEventType
  title: string
  contractId: string
  contractTitle: string
  /** Of an obligation. */
  status?: string
}

/** The month before, the month itself and the one after: what its whole weeks show, and a step to either side. */
export function windowOf(day: Day): { from: Day; to: Day } {
  // Every day of a month gives the same window: 2027-02-14 gives 2027-01-01 to 2027-03-28, the
  // latter being one month after the last of February.
  const first = `${day.slice(0, 7)}-01`
  return { from: addMonths(first, -1), to: addMonths(addDays(addMonths(first, 1), -1), 1) }
}

const calendarEvents = (workspaceId: string | undefined, from: Day, to: Day) =>
  tableQuery({
    key: ['pactora-calendar', workspaceId ?? null, from, to],
    tables: ['pactora_contracts', 'pactora_obligations'],
    enabled: Boolean(workspaceId),
    // Waits for a workspace, since enabled is false without one. The cast only tells the compiler
    // the shape of the rows; nothing checks it at run time.
    read: async () =>
      (await callDatabase('contract_calendar', {
        p_workspace_id: workspaceId ?? '',
        p_from: from,
        p_to: to,
      })) as unknown as ContractCalendarEvent[],
  })

/** The events of the month in front and its neighbours, with how many the month itself has. */
export function useContractCalendar() {
  const { workspaceId } = usePactora()
  const [currentMonth, setCurrentMonth] = useState(localToday)
  const { from, to } = windowOf(currentMonth)
  const query = useQuery({
    ...calendarEvents(workspaceId, from, to),
    // Keeps the earlier window's events in view while the next one loads.
    placeholderData: (before) => before,
  })
  useLiveRows(['pactora_contracts', 'pactora_obligations'], 'workspace_id', workspaceId)
  // Compares only year and month, so events of the neighbouring months are loaded but not counted.
  const inMonth = query.data?.filter(({ date }) => date.slice(0, 7) === currentMonth.slice(0, 7))
  return {
    query,
    setCurrentMonth,
    count: (type: CalendarEventType) => inMonth?.filter((event) => event.type === type).length ?? 0,
  }
}
