/*
 * Puts the bulk operations on a workspace's data on one settings page: imports, the lists of what
 * can be brought back, and a reset of everything for those who can manage. The page content is
 * rendered through the function given to CrmView, and its parts each read the CRM state for
 * themselves. Reset and undo are two separate database calls, both sent through write together
 * with the tables they change. A query for the time of the last reset decides whether the undo is
 * offered.
 */
import { useQuery } from '@tanstack/react-query'
import { Download, FileUp, RotateCcw, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { counted } from '#core/ui/notation.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { capitalize } from '#lib/text.ts'
import { downloadImportTemplate } from '../../import/downloadTemplate.ts'
import { ImportDialog } from '../../import/ImportDialog.tsx'
import { type ImportEntity, importEntities } from '../../import/importFields.ts'
import { CrmView } from '../../parts/CrmView.tsx'
import { useCrm } from '../../records/crm.ts'
import { SettingsSection } from '../SettingsSection.tsx'
import { DeletedDeals } from './DeletedDeals.tsx'
import { MergedRecords } from './MergedRecords.tsx'
import { MultiFileImportPanel } from './MultiFileImportPanel.tsx'

export default function DataTab() {
  return <CrmView needsActivities>{() => <LoadedDataTab />}</CrmView>
}

function LoadedDataTab() {
  const { canManage } = useCrm()
  // Holds the entity whose import dialog is open, and undefined while none is. One value for all
  // rows means that at most one dialog is open; closing it unmounts the dialog, so the next import
  // starts afresh.
  const [imported, setImported] = useState<ImportEntity>()
  return (
    <>
      <SettingsSection
        title="Import a File"
        description="CSV or Excel. You choose which column is what, and see each row before it comes in."
      >
        <ul className="divide-y">
          {importEntities.map((entity) => (
            <li key={entity} className="flex min-h-12 items-center gap-2">
              <span className="flex-1 font-medium">{capitalize(entity)}</span>
              <Button variant="ghost" size="sm" onClick={() => downloadImportTemplate(entity)}>
                <Download aria-hidden />
                Template
              </Button>
              <Button variant="outline" size="sm" onClick={() => setImported(entity)}>
                <FileUp aria-hidden />
                Import {entity}
              </Button>
            </li>
          ))}
        </ul>
      </SettingsSection>
      <MultiFileImportPanel />
      <DeletedDeals />
      <MergedRecords />
      {canManage && <ResetSection />}
      {imported && <ImportDialog entity={imported} onClose={() => setImported(undefined)} />}
    </>
  )
}

/**
 * The tables that reset and undo have in common; each call spreads them and adds its further ones.
 * The const assertion keeps the literal table names, which a plain array would widen to string.
 */
const changes = ['dealwright_deals', 'dealwright_contacts', 'dealwright_activities'] as const

/**
 * The workspace id is part of the key, so the answer for one workspace is not served from the
 * cache to another. Both tables named here are also among the changes of reset and undo; keep
 * these lists in step.
 */
const lastReset = (workspaceId: string) =>
  tableQuery<string | null>({
    key: ['dealwright-last-reset', workspaceId],
    tables: ['dealwright_deals', 'dealwright_audit_log'],
    read: () => callDatabase('dealwright_last_reset', { p_workspace_id: workspaceId }),
  })

function ResetSection() {
  const { workspaceId = '', deals, contacts } = useCrm()
  const [isAsked, setAsked] = useState(false)
  // This is undefined until the answer arrives and null when there is no reset to report, and both
  // hide the notice. The 30 days are not counted here: the notice shows for as long as the
  // database function returns a time. It does not depend on the button, which is disabled once no
  // deals and contacts are left.
  const { data: resetAt } = useQuery(lastReset(workspaceId))
  return (
    <SettingsSection
      title="Reset All Data"
      description="Deletes all deals, contacts and activities. Settings, stages and rules stay."
      action={
        <Button
          variant="outline"
          size="sm"
          className="text-destructive"
          disabled={deals.length + contacts.length === 0}
          onClick={() => setAsked(true)}
        >
          <Trash2 aria-hidden />
          Reset
        </Button>
      }
    >
      {resetAt && (
        <Notice
          tone="warning"
          title={`All data was deleted ${timeAgo(resetAt, new Date())}`}
          actions={
            <Button
              variant="outline"
              size="sm"
              onClick={() =>
                write({
                  run: () => callDatabase('dealwright_undo_reset', { p_workspace_id: workspaceId }),
                  changes: [...changes, 'dealwright_audit_log'],
                  success: 'Everything is back',
                })
              }
            >
              <RotateCcw aria-hidden />
              Bring it back
            </Button>
          }
        >
          It is gone for good 30 days after that.
        </Notice>
      )}
      {isAsked && <ResetDialog onClose={() => setAsked(false)} />}
    </SettingsSection>
  )
}

/**
 * Mounted only while the question is open, so the typed word is empty again at each opening.
 */
function ResetDialog({ onClose }: { onClose: () => void }) {
  const { workspaceId = '', deals, contacts } = useCrm()
  const [typed, setTyped] = useState('')
  return (
    <FormDialog
      size="sm"
      destructive
      title="Delete all data?"
      description={`${counted(deals.length, 'deal')} of all pipelines and ${counted(contacts.length, 'contact')} disappear for everybody. For 30 days, an admin can bring them back here.`}
      submitLabel="Delete everything"
      onClose={onClose}
      onSubmit={async () => {
        // Case and outer spaces are forgiven: “ Reset ” passes, “resets” does not. The returned
        // key has to equal the name of the field below, and returning here keeps the write from
        // running.
        if (typed.trim().toLowerCase() !== 'reset') return { word: 'Type “reset”.' }
        await write({
          run: () => callDatabase('dealwright_reset', { p_workspace_id: workspaceId }),
          changes: [...changes, 'dealwright_audit_log', 'dealwright_runs'],
          success: 'All data is deleted',
        })
      }}
    >
      <Field label="Type “reset” to go on" name="word">
        <Input value={typed} onValueChange={setTyped} autoComplete="off" />
      </Field>
    </FormDialog>
  )
}
