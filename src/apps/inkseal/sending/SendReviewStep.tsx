import { TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { authMethods } from '../records/looks.ts'
import { writeMoment } from './sendDraft.ts'
import type { WizardSigner } from './wizardSigners.ts'

interface SendReviewStepProps {
  agreement: { title: string; file_name: string | null }
  signers: readonly WizardSigner[]
  message: string
  expiryDays: number
  sendAt?: Date
}

export function SendReviewStep({
  agreement,
  signers,
  message,
  expiryDays,
  sendAt,
}: SendReviewStepProps) {
  return (
    <div className="flex flex-col gap-3">
      <div>
        <h3 className="font-semibold text-base">Review & {sendAt ? 'Schedule' : 'Send'}</h3>
        <p className="text-muted-foreground">
          Confirm everything looks good before {sendAt ? 'scheduling' : 'sending'}.
        </p>
      </div>
      <Box title="Document">
        <p className="font-medium">{agreement.title}</p>
        {agreement.file_name && <p className="text-muted-foreground">{agreement.file_name}</p>}
      </Box>
      <Box title={`Signers (${signers.length})`}>
        <ol className="flex flex-col gap-1">
          {signers.map(({ id, name, email, auth_method }, i) => (
            <li key={id} className="flex items-center gap-2">
              <span className="w-4 text-muted-foreground tabular-nums">{i + 1}</span>
              <span className="font-medium">{name}</span>
              <span className="min-w-0 flex-1 truncate text-muted-foreground">{email}</span>
              {auth_method !== 'none' && <Badge>{authMethods[auth_method] ?? auth_method}</Badge>}
            </li>
          ))}
        </ol>
      </Box>
      {message.trim() && (
        <Box title="Message">
          <p className="whitespace-pre-wrap">{message}</p>
        </Box>
      )}
      {sendAt && <Box title="Scheduled for">{writeMoment(sendAt)}</Box>}
      <p className="flex items-center gap-2 text-muted-foreground">
        <TriangleAlert aria-hidden className="size-4 text-warning" />
        Expires in {expiryDays} days
      </p>
    </div>
  )
}

const Box = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="rounded-md border px-3 py-2">
    <h4 className="mb-1 text-muted-foreground text-xs">{title}</h4>
    {children}
  </section>
)
