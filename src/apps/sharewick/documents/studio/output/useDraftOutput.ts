import { useState } from 'react'
import { saveFile } from '#core/files/saveFile.ts'
import type { PaperFormat } from '#core/papers/savePaper.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import type { SigningPlace } from '#lib/papers/paper.ts'
import { readFilled } from '#lib/read.ts'
import type { VariableRegistry } from '#lib/templates/variable.ts'
import { useEquity } from '../../../frame/EquityProvider.tsx'
import { type EquityDocument, useEquityDocuments } from '../../../records/documents.ts'
import type { StudioDraft } from '../template.ts'
import { fileToDocumentVault, linksOf } from './fileToVault.ts'
import { renderStudioDocument } from './renderStudioDocument.ts'
import { resolveSignatories } from './signatories.ts'

/** An agreement among the company's papers, ready to go to its signers. */
export interface FiledAgreement {
  document: EquityDocument
  /** Everyone who signs it, each with the places for it. */
  signers: { name: string; email: string; places: SigningPlace[] }[]
}

const signersOf = ({ signatureParties, context }: StudioDraft, signing: readonly SigningPlace[]) =>
  resolveSignatories({ signatureParties, context }).map(({ key, name, role }, party) => ({
    // A party without a name is called by its role.
    name: name === role ? '' : name,
    email: readFilled(context[`${key}_email`]) ?? '',
    places: signing.filter((place) => place.party === party),
  }))

/** How a company writes amounts and days in a draft. */
export function useDraftFormats(draft: Pick<StudioDraft, 'currency'>) {
  const { settings } = useEquity()
  return {
    locale: settings.locale,
    dateFormat: settings.dateFormat,
    currencyCode: draft.currency ?? settings.currency,
  }
}

const tell = (error: unknown, otherwise: string) =>
  toast.error((error instanceof Error && error.message) || otherwise)

/** Makes files of the open draft, as it stands on the screen. */
export function useDraftOutput(draft: StudioDraft, registry: VariableRegistry) {
  const { companyId } = useEquity()
  const { user } = useAuth()
  const { currentWorkspace } = useWorkspace()
  const { addDocument } = useEquityDocuments(companyId)
  const formats = useDraftFormats(draft)
  /** What is being made: "vault-pdf", "save-docx". */
  const [busy, setBusy] = useState<string>()

  const render = (format: PaperFormat) =>
    renderStudioDocument({ draft, registry, format, ...formats })

  const work = async <Result>(name: string, run: () => Promise<Result>, failure: string) => {
    setBusy(name)
    try {
      return await run()
    } catch (error) {
      tell(error, failure)
      return undefined
    } finally {
      setBusy(undefined)
    }
  }

  return {
    busy,
    saveDraftFile: (format: PaperFormat) =>
      work(
        `save-${format}`,
        async () => {
          const { filename, blob } = await render(format)
          saveFile(filename, blob)
        },
        'The file could not be written',
      ),
    /** Nothing when it could not be filed; the user has been told why. */
    async fileDraftToVault(format: PaperFormat): Promise<FiledAgreement | undefined> {
      if (!currentWorkspace || !user) {
        toast.error('No workspace context — cannot archive the file.')
        return undefined
      }
      const file = async () => {
        const { blob, filename, mimeType, signing } = await render(format)
        const document = await fileToDocumentVault({
          companyId,
          workspaceId: currentWorkspace.id,
          file: blob,
          filename,
          mimeType,
          draft,
          userId: user.id,
          addDocument,
          links: linksOf(draft.context),
        })
        toast.success('Filed to Document Vault', {
          description: `${filename} saved as a draft document.`,
        })
        return { document, signers: signersOf(draft, signing) }
      }
      return work(`vault-${format}`, file, 'Could not file to vault')
    },
  }
}
