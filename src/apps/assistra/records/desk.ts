import { createContext } from 'react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useRequired } from '#core/ui/useRequired.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import type { TicketFilters, TicketSort } from '#lib/support/ticketList.ts'

/** Whose helpdesk this is, and what this person may do there. */
export function useHelpdesk() {
  const { user } = useAuth()
  const { currentWorkspace } = useWorkspace()
  return {
    workspaceId: currentWorkspace?.id,
    /** By whose clock the days of shared figures are counted. */
    zone: currentWorkspace?.timezone ?? 'UTC',
    userId: user?.id ?? '',
    canEdit: reaches(currentWorkspace?.role, 'editor'),
    canManage: reaches(currentWorkspace?.role, 'admin'),
  }
}

/** What the list shows. It outlives the list, since the saved views beside it change it too. */
export interface ListState {
  filters: TicketFilters
  sort: TicketSort
  show: (filters: TicketFilters, sort?: TicketSort) => void
  /** Opens the form for a new ticket. */
  startTicket: () => void
}

export const ListContext = createContext<ListState | undefined>(undefined)

export const useTicketListState = (): ListState =>
  useRequired(ListContext, 'useTicketListState must be used within Assistra')
