/*
 * Decides what the text tab of a contract shows: the editor, the attached file or a first choice
 * between the two. Two queries feed the decision, one for the attachments and one that asks
 * whether a document is stored for the contract. A written text comes before a file, and a file
 * before the offer to begin. Choosing to write only sets a local flag, which opens the editor
 * before any document is on record.
 */
import { useQuery } from '@tanstack/react-query'
import type { Editor } from '@tiptap/core'
import { FileText, PenLine } from 'lucide-react'
import { useState } from 'react'
import { RecordText } from '#apps/scrivana/public.ts'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { givenVariables } from '#lib/contracts/templateVariables.ts'
import { usePactora } from '../parts/usePactora.ts'
import { attachFile, attachments } from '../records/attachments.ts'
import type { Contract } from '../records/contracts.ts'
import { useContractLooks } from '../settings/useContractLooks.ts'
import { ClauseInsertPopover } from './ClauseInsertPopover.tsx'
import { ContractFile } from './ContractFile.tsx'
import type { ContractTabProps } from './contractTabs.ts'
import { VariableInsertPopover } from './VariableInsertPopover.tsx'

/**
 * Stands outside the component, so `RecordText` gets the same function on each render.
 */
const tools = (editor: Editor) => (
  <>
    <ClauseInsertPopover editor={editor} />
    <VariableInsertPopover editor={editor} />
  </>
)

/**
 * The contract id is part of the key, so each contract has its own answer in the cache. The
 * document table is named as the source, since the answer depends on its rows.
 */
const hasText = (contractId: string) =>
  tableQuery({
    key: ['pactora-has-text', contractId],
    tables: ['scrivana_documents'],
    read: async (signal) => {
      // Documents belong to records of several kinds, so the table name and the id are both needed
      // to find those of this contract. Only ids are read, as the content plays no part here.
      const found = supabase
        .from('scrivana_documents')
        .select('id')
        .match({ record_table: 'pactora_contracts', record_id: contractId })
      return (dataOf(await found.abortSignal(signal)) ?? []).length > 0
    },
  })

/** The contract itself: a text that is written here, or the file that it came as. */
export default function TextTab({ contract, detail }: ContractTabProps) {
  const branding = useContractLooks()
  const files = attachments.useList(contract.id)
  const text = useQuery(hasText(contract.id))
  // Bridges the time between pressing the button and the first stored document, while `hasText`
  // still answers false.
  const [isBegun, setBegun] = useState(false)
  // Only the kind `contract` counts here. A scan of kind `signed` doesn't replace the text.
  const file = files.rows.find(({ kind }) => kind === 'contract')
  const { mayChange } = usePactora()
  // From here on true means the editor, even when a file is attached as well.
  const isWritten = text.data || isBegun
  return (
    <QueryView query={{ ...files.query, error: files.query.error ?? text.error }}>
      {() => {
        // Not yet known is not the same as no text. Without this line a contract with a text could
        // briefly show its file, or the offer to begin one. A failed text query is handed to
        // `QueryView` through `error` above.
        if (text.data === undefined) return null
        if (file && !isWritten) {
          return <ContractFile contract={contract} file={file} isSending={detail === 'send'} />
        }
        // Whoever may not change the contract gets no offer to begin and goes on to `RecordText`,
        // even where there is no text.
        if (!isWritten && mayChange(contract)) {
          return <Beginning contract={contract} onWrite={() => setBegun(true)} />
        }
        return (
          <RecordText
            table="pactora_contracts"
            recordId={contract.id}
            workspaceId={contract.workspace_id}
            given={givenVariables}
            branding={branding}
            tools={tools}
            isFilledIn={contract.agreement_id !== null}
            isSending={detail === 'send'}
          />
        )
      }}
    </QueryView>
  )
}

/** Old contracts come without a text: most of them are a file somewhere. */
function Beginning({ contract, onWrite }: { contract: Contract; onWrite: () => void }) {
  // A contract with an execution date can only get its file here. The button for writing is left
  // out, as a text begun now would not be what was signed.
  const isSigned = contract.execution_date !== null
  return (
    <div className="m-auto flex w-full max-w-md flex-col gap-3 p-6">
      <EmptyState
        icon={FileText}
        title="No text yet"
        description={
          isSigned
            ? 'This contract is signed. Add the file that it is.'
            : 'Write the contract here, or add the file that it is.'
        }
        className="py-2"
      />
      <FileDrop
        accept=".pdf"
        title="Add the contract as PDF"
        onFiles={([file]) => {
          // The list of files can be empty, and then there is nothing to attach.
          if (!file) return
          const { id: contractId, workspace_id: workspaceId } = contract
          void attachFile({ workspaceId, contractId, file, kind: 'contract' })
        }}
      />
      {!isSigned && (
        <Button variant="outline" onClick={onWrite}>
          <PenLine aria-hidden /> Write the text
        </Button>
      )}
    </div>
  )
}
