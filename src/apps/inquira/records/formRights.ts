import { useCallback } from 'react'
import { callFunction } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { useInquira } from '../parts/useInquira.ts'
import type { Form } from './forms.ts'

/** Whom an author lets see their forms, and what each may do with them. */
export const members = defineRecords({
  table: 'inquira_members',
  key: 'inquira-members',
  scope: 'workspace_id',
  order: [['created_at', 'asc']],
  messages: { updated: 'Role changed' },
})

/** Lets somebody who doesn't work here see the reader's forms. */
export const inviteGuest = (formsOf: string, email: string, role: 'viewer' | 'commenter') =>
  write({
    run: () => callFunction('invite-to-workspace', { formsOf, email, role }),
    changes: ['inquira_members'],
    failure: false,
  })

/** What the reader may do with each form. The database decides; this only spares them a refusal. */
export function useRightsOf() {
  const { workspaceId, userId, canEdit } = useInquira()
  const { rows } = members.useList(workspaceId)
  return useCallback(
    ({ user_id }: Pick<Form, 'user_id'>) => {
      const isOwn = user_id === userId
      const role = isOwn
        ? 'editor'
        : rows.find((row) => row.owner_id === user_id && row.user_id === userId)?.role
      return {
        isOwn,
        mayEdit: canEdit && role === 'editor',
        mayComment: role === 'editor' || role === 'commenter',
        /** Forms of their own, copies included. */
        mayMake: canEdit,
      }
    },
    [rows, userId, canEdit],
  )
}

export const useFormRights = (form: Pick<Form, 'user_id'>) => useRightsOf()(form)
