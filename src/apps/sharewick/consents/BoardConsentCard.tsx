import { FileText, Pencil, Trash2 } from 'lucide-react'
import { openFile } from '#core/files/openFile.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { signerCount } from '#lib/equity/board.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { Signatures } from '../parts/Signatures.tsx'
import {
  type BoardConsent,
  circulateConsent,
  readSigners,
  useBoardConsents,
} from './boardConsents.ts'
import { consentStatuses, consentSubjects } from './consentWords.ts'
import { useSubjects } from './useSubjects.ts'

interface BoardConsentCardProps {
  consent: BoardConsent
  onEdit: () => void
}

export function BoardConsentCard({ consent, onEdit }: BoardConsentCardProps) {
  const { companyId, canEdit, format } = useEquity()
  const { updateConsent, deleteConsent } = useBoardConsents(companyId)
  const subjects = useSubjects(companyId)
  const status = consentStatuses[consent.status] ?? consentStatuses.draft!
  const subject = subjects[consent.subject_type]?.find(({ id }) => id === consent.subject_id)
  const asked = readSigners(consent)
  const signers = signerCount({ ...consent, signers: asked })
  const isSigned = asked.filter(({ signed_at }) => signed_at).length >= consent.required_signers
  const document = consent.document_url

  const remove = async () => {
    const title = `Delete consent “${consent.title}”?`
    if (await confirm({ title, confirmLabel: 'Delete', destructive: true }))
      await deleteConsent(consent.id)
  }

  return (
    <article className="flex items-start gap-4 rounded-lg border bg-card px-4 py-3">
      <div className="min-w-0 flex-1">
        <h3 className="flex flex-wrap items-center gap-2">
          <span className="font-medium">{consent.title}</span>
          <Badge tone={status.tone}>
            <status.icon aria-hidden className="size-3" />
            {status.label}
          </Badge>
          <Badge tone="outline">
            {consentSubjects[consent.subject_type] ?? consent.subject_type}
            {subject && `: ${subject.name}`}
          </Badge>
        </h3>
        {consent.description && (
          <p className="line-clamp-2 text-muted-foreground">{consent.description}</p>
        )}
        <p className="flex flex-wrap items-center gap-x-4 text-muted-foreground text-xs tabular-nums">
          {consent.effective_date && (
            <span>Effective {format.formatDate(consent.effective_date)}</span>
          )}
          {consent.approved_at && (
            <span>Approved {format.formatDate(consent.approved_at.slice(0, 10))}</span>
          )}
          {signers && <span>Signers {signers}</span>}
          {document && (
            <Button
              variant="link"
              size="sm"
              className="h-6 px-0"
              onClick={() => openFile(document)}
            >
              <FileText aria-hidden />
              Signed PDF
            </Button>
          )}
        </p>
        {consent.status === 'circulated' && <Signatures of={{ consent_id: consent.id }} />}
      </div>
      {canEdit && (
        <div className="flex shrink-0 items-center gap-1">
          {consent.status === 'draft' && (
            <Button variant="outline" size="sm" onClick={() => circulateConsent(consent)}>
              Circulate
            </Button>
          )}
          {consent.status !== 'approved' && isSigned && (
            <Button
              variant="outline"
              size="sm"
              onClick={() => updateConsent({ id: consent.id, status: 'approved' })}
            >
              Mark approved
            </Button>
          )}
          <IconButton icon={Pencil} label="Edit consent" size="icon-sm" onClick={onEdit} />
          <IconButton icon={Trash2} label="Delete consent" size="icon-sm" onClick={remove} />
        </div>
      )}
    </article>
  )
}
