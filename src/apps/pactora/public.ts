import type { Json } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import type { contractTypes } from '#lib/contracts/contracts.ts'
import { attachFile } from './records/attachments.ts'

export interface ContractDraft {
  workspaceId: string
  title: string
  type?: keyof typeof contractTypes
  tags?: readonly string[]
  /** Where it comes from, under the name of the app that hands it over. */
  source?: Record<string, Json>
  counterparty?: { name: string; email?: string; company?: string }
  /** The contract as it came: it keeps this file, and is read and signed as such. */
  file?: File
}

/** Makes a draft of a contract that another app has found, such as an attachment of a letter, and gives its id. */
export async function draftContract(draft: ContractDraft): Promise<string> {
  const { workspaceId, title, type = 'custom', tags = [], source = {}, counterparty, file } = draft
  const { id: contractId } = await write({
    run: () =>
      callDatabase('pactora_draw_up', {
        p_contract: {
          workspace_id: workspaceId,
          title,
          contract_type: type,
          tags: [...tags],
          custom_fields: source,
        },
        p_parties: counterparty ? [{ ...counterparty }] : [],
      }),
    changes: ['pactora_contracts', 'pactora_parties'],
    failure: 'Failed to create contract',
  })
  if (file) await attachFile({ workspaceId, contractId, file, kind: 'contract' })
  return contractId
}
