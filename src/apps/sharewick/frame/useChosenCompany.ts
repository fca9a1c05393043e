import { useCallback, useEffect, useState } from 'react'
import { useSearchParams } from 'react-router'
import { confirmLeave } from '#core/frame/unsavedChanges.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import type { EquityCompany } from '../records/companies.ts'
import { useOpenPlace } from './navigation/useViewAddress.ts'

const companyKey = (workspaceId: string | undefined) => `sharewick-company-${workspaceId}`

/** The company to open when its workspace is entered. */
export const rememberCompany = (workspaceId: string | undefined, companyId: string) =>
  localStorage.setItem(companyKey(workspaceId), companyId)

/** The company chosen last in this workspace on this device, else the first. */
export function useChosenCompany(companies: EquityCompany[]) {
  const { currentWorkspace } = useWorkspace()
  const openPlace = useOpenPlace()
  const [, setChanged] = useState(0)
  const workspaceId = currentWorkspace?.id
  // Letters name the company that they are about.
  const [search] = useSearchParams()
  const [asked, setAsked] = useState(search.get('company'))
  const found = companies.find(({ id }) => id === asked)
  useEffect(() => {
    if (!found) return
    rememberCompany(workspaceId, found.id)
    setAsked(null)
  }, [found, workspaceId])
  const chosen = localStorage.getItem(companyKey(workspaceId))
  const selectCompany = useCallback(
    async (id: string, place?: string) => {
      if (!(await confirmLeave())) return
      rememberCompany(workspaceId, id)
      setChanged((count) => count + 1)
      if (place) openPlace(place)
    },
    [workspaceId, openPlace],
  )
  return {
    company: found ?? companies.find(({ id }) => id === chosen) ?? companies[0],
    selectCompany,
  }
}
