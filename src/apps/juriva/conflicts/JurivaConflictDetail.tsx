/*
 * Shows a conflict with both parties and what was noted of it, and leads to the two ways to settle
 * it. The choice held in deciding replaces the detail with a waiver form or a clearing form, so
 * one dialog stands at a time. Both forms write through settleConflict, one with a waiver and the
 * other with notes. Both also get the detail's own onClose, so leaving them closes everything and
 * doesn't return to the detail.
 */
import { ArrowRight } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { PartyRoleBadge } from '../parts/looks.tsx'
import { useMatterNames } from '../parts/MatterInput.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { type Conflict, type JurivaWaiver, settleConflict } from '../records/conflicts.ts'
import { severityOf } from './conflictSeverities.ts'

interface JurivaConflictDetailProps {
  conflict: Conflict
  onClose: () => void
}

/**
 * The blank start of the waiver form. It can be shared, since a change makes a new object and
 * doesn't write into this one.
 */
const noWaiver: JurivaWaiver = { reason: '', grantedBy: '', condition: '' }

/** Why two parties may conflict, and the ways to settle it. */
export function JurivaConflictDetail({ conflict, onClose }: JurivaConflictDetailProps) {
  const { canEdit } = useJuriva()
  const { open } = useFrame()
  const { moment } = useNotation()
  const names = useMatterNames()
  // Undefined while the detail itself is shown. Nothing here sets it back, as the forms end with
  // onClose.
  const [deciding, setDeciding] = useState<'waiver' | 'clear'>()
  const { severity, resolved_at, waived_at } = conflict
  const { label, icon: Icon, tone } = severityOf(severity)
  // Each entry of the names begins with the id of its matter. A matter that isn't among them gives
  // undefined, and its party then stands without a link.
  const matterOf = (id: string | null) => names.find(([each]) => each === id)
  // These returns must stay below the hooks, since React needs the same hooks in the same order on
  // every render.
  if (deciding === 'waiver') return <WaiverDialog conflict={conflict} onClose={onClose} />
  if (deciding === 'clear') return <ClearDialog conflict={conflict} onClose={onClose} />

  // Role and matter belong to the party and not to the conflict: role_a goes with matter_id, and
  // role_b with other_matter_id.
  const side = (name: string, role: string, matterId: string | null) => {
    const matter = matterOf(matterId)
    return (
      <div className="min-w-0 flex-1">
        <PartyRoleBadge role={role} />
        <p className="mt-1 font-medium">{name}</p>
        {matter && (
          <button
            type="button"
            onClick={() => open(`matter-detail/${matter[0]}`)}
            className="block max-w-full truncate text-primary text-xs hover:underline"
          >
            {matter[2]} · {matter[1]}
          </button>
        )}
      </div>
    )
  }
  // Without a text the title is left out as well, so notes or a condition that nobody wrote take
  // no room. Line breaks in a text are kept.
  const told = (title: string, text: string | null) =>
    text && (
      <div>
        <p className="text-muted-foreground text-xs">{title}</p>
        <p className="wrap-anywhere whitespace-pre-wrap">{text}</p>
      </div>
    )
  // The buttons of the footer need the right to edit and a severity other than clear. A waived
  // conflict can still be cleared, but is offered no second waiver.
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title={
        <span className="flex items-center gap-2">
          <Icon aria-hidden className="size-5" /> Conflict Detail
        </span>
      }
    >
      <DialogBody className="flex flex-col gap-4">
        <div className="flex items-center gap-3 rounded-lg bg-muted p-3">
          {side(conflict.entity_a, conflict.role_a, conflict.matter_id)}
          <ArrowRight aria-hidden className="size-4 shrink-0 text-muted-foreground" />
          {side(conflict.entity_b, conflict.role_b, conflict.other_matter_id)}
        </div>
        {told('Analysis', conflict.reason)}
        <div className="grid grid-cols-2 gap-4">
          <div>
            <p className="text-muted-foreground text-xs">Severity</p>
            <Badge tone={tone}>{label}</Badge>
          </div>
          {told('Detected', moment(conflict.detected_at))}
        </div>
        {told('Notes', conflict.notes)}
        {waived_at && (
          <div className="flex flex-col gap-3 rounded-lg border p-3">
            {told(
              'Waiver',
              `Granted by ${conflict.waiver_granted_by}. Noted by ${conflict.waived_by_name}, ${moment(waived_at)}.`,
            )}
            {told('Reason', conflict.waiver_reason)}
            {told('Condition', conflict.waiver_condition)}
          </div>
        )}
        {resolved_at && (
          <p className="text-success">
            Resolved by {conflict.resolved_by_name}, {moment(resolved_at)}
          </p>
        )}
      </DialogBody>
      <DialogFooter>
        <DialogClose>Close</DialogClose>
        {severity !== 'clear' && canEdit && (
          <>
            {!waived_at && (
              <Button variant="outline" onClick={() => setDeciding('waiver')}>
                Grant Waiver
              </Button>
            )}
            <Button onClick={() => setDeciding('clear')}>Mark as Cleared</Button>
          </>
        )}
      </DialogFooter>
    </Dialog>
  )
}

function WaiverDialog({ conflict, onClose }: JurivaConflictDetailProps) {
  const [waiver, setWaiver] = useState(noWaiver)
  // Typing in one field leaves the other two as they are, since the change is laid over the newest
  // waiver.
  const change = (values: Partial<JurivaWaiver>) => setWaiver((held) => ({ ...held, ...values }))
  // Returns a message under the name of the field that it is about, so these keys must match the
  // name props of the fields below. Nothing is returned once the waiver is written.
  const save = async () => {
    // Blanks alone are no answer, but only the test trims: the text is passed on as it was typed.
    // With both required fields empty, only this first message comes back.
    if (!waiver.grantedBy.trim()) return { grantedBy: 'Who agreed to it?' }
    if (!waiver.reason.trim()) return { reason: 'Say why it is no hindrance.' }
    // The condition isn't tested and goes along even when blank. Awaited, so that a failed write
    // also fails the submit.
    await settleConflict(conflict, { waiver })
  }
  return (
    <FormDialog
      title="Grant Waiver"
      description="It stands with your name and this moment, and can’t be taken back."
      size="sm"
      submitLabel="Note waiver"
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Granted by" name="grantedBy" help="Who of those concerned agreed in writing.">
        <Input value={waiver.grantedBy} onValueChange={(grantedBy) => change({ grantedBy })} />
      </Field>
      <Field label="Reason" name="reason">
        <Textarea
          value={waiver.reason}
          onChange={({ target }) => change({ reason: target.value })}
        />
      </Field>
      <Field label="Condition" optional>
        <Textarea
          value={waiver.condition}
          onChange={({ target }) => change({ condition: target.value })}
        />
      </Field>
    </FormDialog>
  )
}

/**
 * Tests nothing, unlike the waiver form: the notes may stay blank and are passed on all the same.
 * The result of settleConflict is returned to the form dialog, so a failure reaches it.
 */
function ClearDialog({ conflict, onClose }: JurivaConflictDetailProps) {
  const [notes, setNotes] = useState('')
  return (
    <FormDialog
      title="Mark as Cleared"
      description="You say that there is no conflict. It stands with your name, and can’t be taken back."
      size="sm"
      onSubmit={() => settleConflict(conflict, { notes })}
      onClose={onClose}
    >
      <Field label="Why" optional>
        <Textarea value={notes} onChange={({ target }) => setNotes(target.value)} />
      </Field>
    </FormDialog>
  )
}
