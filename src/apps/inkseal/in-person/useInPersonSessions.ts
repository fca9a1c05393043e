import type { Row } from '#core/data/client.ts'
import { callDatabase, callFunction } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { readList, readObject, readText } from '#lib/read.ts'

type SessionRow = Row<'inkseal_in_person_sessions'>

interface SessionSigner {
  id: string
  name: string
  /** "signed" once they have; then `signedAt` says when. */
  status: string
}

/** A device that is handed from signer to signer of an agreement. */
export interface InPersonSession extends Omit<SessionRow, 'signers'> {
  signers: SessionSigner[]
}

const sessions = defineRecords({
  table: 'inkseal_in_person_sessions',
  key: 'inkseal-in-person-sessions',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
})

const toSession = (row: SessionRow): InPersonSession => ({
  ...row,
  signers: readList(row.signers).map((stored) => {
    const { id, name, status } = readObject(stored)
    return { id: readText(id, ''), name: readText(name, ''), status: readText(status, 'pending') }
  }),
})

/** Opens an agreement, if it was a draft, and begins with the first who has not signed. */
const createSession = (documentId: string) =>
  write<{ id: string }>({
    run: () =>
      callFunction('inkseal-in-person', {
        document_id: documentId,
        device: {
          userAgent: navigator.userAgent,
          screenWidth: screen.width,
          screenHeight: screen.height,
        },
      }),
    changes: ['inkseal_in_person_sessions', 'inkseal_documents', 'inkseal_audit_trail'],
    failure: 'Failed to start session',
  })

const cancelSession = (id: string) =>
  write<void>({
    run: async () => void (await callDatabase('inkseal_cancel_session', { p_session_id: id })),
    changes: ['inkseal_in_person_sessions'],
    success: 'Session cancelled',
  })

/** A workspace's sessions, the newest first. Who signs next is decided by the server. */
export function useInPersonSessions(workspaceId: string | null | undefined) {
  const { rows, isLoading, query } = sessions.useList(workspaceId)
  const list = rows.map(toSession)
  return {
    sessions: list,
    activeSession: list.find(({ status }) => status === 'active'),
    isLoading,
    query,
    createSession,
    cancelSession,
  }
}
