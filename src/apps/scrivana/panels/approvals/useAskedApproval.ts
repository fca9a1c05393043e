import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import { useScrivanaOverlayContext } from '../../frame/overlayContext.ts'
import { approvalList } from './approvals.ts'

/** Shows whoever is asked for their approval where to give it. */
export function useAskedApproval(documentId: string, userId: string): void {
  const { setRightSidebarPanel, setRightSidebarVisible } = useScrivanaOverlayContext()
  const { data = [] } = useQuery(approvalList(documentId))
  const isAsked = data.some(
    ({ approver_id, status }) => approver_id === userId && status === 'pending',
  )
  useEffect(() => {
    if (!isAsked) return
    setRightSidebarVisible(true)
    setRightSidebarPanel('approvals')
  }, [isAsked, setRightSidebarPanel, setRightSidebarVisible])
}
