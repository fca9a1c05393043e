import type { Editor } from '@tiptap/core'
import { RecordText } from '#apps/scrivana/public.ts'
import { givenVariables } from '#lib/contracts/templateVariables.ts'
import { ClauseInsertPopover } from './ClauseInsertPopover.tsx'
import type { ContractTabProps } from './contractTabs.ts'
import { VariableInsertPopover } from './VariableInsertPopover.tsx'

const tools = (editor: Editor) => (
  <>
    <ClauseInsertPopover editor={editor} />
    <VariableInsertPopover editor={editor} />
  </>
)

/** The contract's own text, with the clauses of the library at hand. */
export default function TextTab({ contract, detail }: ContractTabProps) {
  return (
    <RecordText
      table="pactora_contracts"
      recordId={contract.id}
      workspaceId={contract.workspace_id}
      given={givenVariables}
      tools={tools}
      isFilledIn={contract.agreement_id !== null}
      isSending={detail === 'send'}
    />
  )
}
