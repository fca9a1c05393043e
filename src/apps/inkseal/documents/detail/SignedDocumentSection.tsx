import { CircleCheck, Download, Mail, RefreshCw, TriangleAlert } from 'lucide-react'
import { messageOf } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import { refreshTables } from '#core/data/queries.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Button } from '#core/ui/Button.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { isObject } from '#lib/read.ts'
import type { SigningDocument } from '../../records/documents.ts'
import { emailSignedCopy } from '../../signing/emailSignedCopy.ts'
import { saveStoredFile } from './saveStoredFile.ts'

async function generate(documentId: string) {
  try {
    const answer = await callFunction('inkseal-generate-signed-pdf', { documentId })
    if (isObject(answer) && answer.signedFileUrl) {
      toast.success('Signed PDF regenerated')
      await refreshTables(['inkseal_documents'])
    } else toast.error('Failed to generate signed PDF')
  } catch (error) {
    toast.error('Failed to regenerate signed PDF', {
      description: messageOf(error),
    })
  }
}

/** The file with the signatures in it. */
export function SignedDocumentSection({
  agreement: { id, title, file_url, signed_file_url },
}: {
  agreement: Pick<SigningDocument, 'id' | 'title' | 'file_url' | 'signed_file_url'>
}) {
  const { user, profile } = useAuth()
  const [isMailing, run] = useBusy()
  const name = title || 'document'
  const Icon = signed_file_url ? CircleCheck : TriangleAlert
  return (
    <section aria-label="Signed Document" className="flex flex-col gap-3">
      <div>
        <h3 className="font-semibold text-base">Signed Document</h3>
        <p className="flex items-center gap-1.5 text-muted-foreground">
          <Icon
            aria-hidden
            className={`size-4 ${signed_file_url ? 'text-success' : 'text-warning'}`}
          />
          {signed_file_url ? 'Signatures embedded in PDF' : 'Signed PDF not yet generated'}
        </p>
      </div>
      <div className="flex flex-wrap gap-2">
        {(signed_file_url || file_url) && (
          <Button
            onClick={() =>
              signed_file_url
                ? saveStoredFile(signed_file_url, `${name}-signed.pdf`)
                : saveStoredFile(file_url, `${name}.pdf`)
            }
          >
            <Download aria-hidden /> Download {signed_file_url ? 'Signed' : 'Original'} PDF
          </Button>
        )}
        {signed_file_url && user?.email && (
          <Button
            variant="outline"
            disabled={isMailing}
            onClick={() =>
              run(() => emailSignedCopy(id, user.email ?? '', profile?.display_name ?? ''))
            }
          >
            <Mail aria-hidden /> Mail it to me
          </Button>
        )}
        <Button variant="outline" onClick={() => generate(id)}>
          <RefreshCw aria-hidden /> {signed_file_url ? 'Regenerate' : 'Generate'} Signed PDF
        </Button>
      </div>
    </section>
  )
}
