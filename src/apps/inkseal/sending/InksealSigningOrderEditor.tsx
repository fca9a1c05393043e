import { ArrowDown, ArrowUp, Check } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { isSignerDone } from '#lib/signing/signers.ts'
import { type Signer, useInksealSigners, writeSigners } from '../records/signers.ts'
import { isStepDone, moveSigner, toSteps } from './signingOrder.ts'

const signingOrderRoles: Readonly<Record<string, { label: string; color: string }>> = {
  signer: { label: 'Signer', color: 'var(--primary)' },
  approver: { label: 'Approver', color: 'var(--warning)' },
  cc: { label: 'CC', color: 'var(--muted-foreground)' },
  witness: { label: 'Witness', color: 'var(--chart-5)' },
}

interface InksealSigningOrderEditorProps {
  agreement: { id: string; signing_order: string | null }
  /** Once someone has signed, the order stands. */
  isLocked?: boolean
}

/** Who signs together, and who after whom. */
export default function InksealSigningOrderEditor({
  agreement,
  isLocked = false,
}: InksealSigningOrderEditorProps) {
  const { query } = useInksealSigners(agreement.id)
  return (
    <QueryView query={query} failure="The signers could not be loaded.">
      {(signers) => (
        <Steps agreement={agreement} signers={signers as Signer[]} isLocked={isLocked} />
      )}
    </QueryView>
  )
}

function Steps({
  agreement,
  signers,
  isLocked,
}: Required<InksealSigningOrderEditorProps> & { signers: readonly Signer[] }) {
  const steps = toSteps(signers, agreement.signing_order)
  const current = steps.find((step) => !isStepDone(step))
  const canMove = !isLocked && !signers.some(isSignerDone)

  const move = async (id: string, direction: -1 | 1) => {
    const before = steps.map((step) => step.signers.map((signer) => signer.id))
    const after = moveSigner(before, id, direction)
    await writeSigners(agreement.id, {
      signers: after.flatMap((ids, order_position) => ids.map((id) => ({ id, order_position }))),
      signingOrder: after.length > 1 ? 'sequential' : 'parallel',
    })
  }

  return (
    <ol aria-label="Signing order" className="flex flex-col">
      {steps.map((step, i) => {
        const isDone = isStepDone(step)
        return (
          <li key={step.id} className="relative flex gap-3 pb-5 last:pb-0">
            {i < steps.length - 1 && (
              <span aria-hidden className="absolute top-7 bottom-0 left-3.5 w-px bg-border" />
            )}
            <span
              className={cn(
                'grid size-7 shrink-0 place-items-center rounded-full font-semibold text-xs tabular-nums',
                isDone
                  ? 'bg-success-tint text-success'
                  : step === current
                    ? 'bg-primary-fill text-white'
                    : 'bg-accent text-muted-foreground',
              )}
            >
              {isDone ? <Check aria-label="Done" className="size-4" /> : step.order}
            </span>
            <div className="min-w-0 flex-1">
              <div className="flex min-h-7 items-center gap-2">
                <span className="font-medium">{step.label}</span>
                <Badge tone={step.mode === 'parallel' ? 'primary' : 'warning'}>{step.mode}</Badge>
              </div>
              <ul className="mt-1 flex flex-col gap-1">
                {step.signers.map((signer) => {
                  const { id, name, role } = signer
                  const look = signingOrderRoles[role] ?? signingOrderRoles.signer!
                  const hasSigned = isSignerDone(signer)
                  const color = hasSigned ? 'var(--success)' : look.color
                  const isAlone = step.signers.length === 1
                  return (
                    <li key={id} className="flex min-h-9 items-center gap-2 rounded-md border px-2">
                      <span
                        className="grid size-5 shrink-0 place-items-center rounded-full font-semibold text-2xs"
                        style={{
                          color,
                          background: `color-mix(in oklab, ${color} 16%, transparent)`,
                        }}
                      >
                        {hasSigned ? '✓' : name.charAt(0)}
                      </span>
                      <span className="min-w-0 flex-1 truncate">{name}</span>
                      <span className="text-xs" style={{ color: look.color }}>
                        {look.label}
                      </span>
                      {canMove && (
                        <span className="flex">
                          <IconButton
                            icon={ArrowUp}
                            size="icon-sm"
                            label={`${name} signs earlier`}
                            disabled={isAlone && i === 0}
                            onClick={() => move(id, -1)}
                          />
                          <IconButton
                            icon={ArrowDown}
                            size="icon-sm"
                            label={`${name} signs later`}
                            disabled={isAlone && i === steps.length - 1}
                            onClick={() => move(id, 1)}
                          />
                        </span>
                      )}
                    </li>
                  )
                })}
              </ul>
            </div>
          </li>
        )
      })}
    </ol>
  )
}
