import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { refreshTables } from '#core/data/queries.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { notionConnection, readNotionId, syncFromNotion } from './notionLink.ts'

interface NotionLinkDialogProps {
  databaseId: string
  onLinked: () => void
  onClose: () => void
}

/** Lets a table follow a database in Notion. */
export function NotionLinkDialog({ databaseId, onLinked, onClose }: NotionLinkDialogProps) {
  const { currentWorkspace } = useWorkspace()
  const workspaceId = currentWorkspace?.id ?? ''
  const { data: connection, isPending } = useQuery(notionConnection(workspaceId))
  const [address, setAddress] = useState('')
  const [token, setToken] = useState('')
  const isAdmin = reaches(currentWorkspace?.role, 'admin')
  const notionId = readNotionId(address)
  const isOff = !isPending && !connection

  const link = async () => {
    if (token.trim()) {
      await callDatabase('set_notion_token', { p_workspace_id: workspaceId, p_token: token })
    }
    dataOf(
      await supabase
        .from('notion_database_links')
        .upsert({ database_id: databaseId, notion_database_id: notionId!, last_synced_at: null }),
    )
    await refreshTables(['notion_connections', 'notion_database_links'])
    toast.success(await syncFromNotion(databaseId, true))
    onLinked()
  }
  return (
    <FormDialog
      title="Link to Notion"
      submitLabel="Link and sync"
      size="sm"
      canSubmit={Boolean(notionId) && (!isOff || token.trim() !== '')}
      onSubmit={link}
      onClose={onClose}
    >
      {isOff && !isAdmin ? (
        <Notice title="Notion is not set up">
          An admin of this workspace has to add a token first.
        </Notice>
      ) : (
        <>
          <Field
            label="Address of the Notion database"
            error={address && !notionId ? 'That is no address of a database in Notion.' : undefined}
          >
            <Input
              value={address}
              onValueChange={setAddress}
              placeholder="https://www.notion.so/…"
              autoComplete="off"
            />
          </Field>
          {isAdmin && (
            <Field
              label="Integration token"
              optional={!isOff}
              help={
                isOff
                  ? 'From an internal integration in Notion that the database is shared with. Nobody can read it here.'
                  : 'A token is set for this workspace. Another one replaces it.'
              }
            >
              <Input
                type="password"
                value={token}
                onValueChange={setToken}
                autoComplete="new-password"
              />
            </Field>
          )}
        </>
      )}
    </FormDialog>
  )
}
