import { Combobox } from '#core/ui/Combobox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { localToday } from '#lib/day.ts'
import {
  type BoardConsentForm,
  type ConsentSigner,
  readBoardConsent,
  votesNeeded,
} from '#lib/equity/board.ts'
import { toNumber } from '#lib/number.ts'
import { sitsAndVotes } from '../board/boardRoles.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { optionsOf } from '../parts/optionsOf.ts'
import { useFields } from '../parts/useFields.ts'
import { useBoardSeats } from '../records/boardSeats.ts'
import { type BoardConsent, consentRecords, readSigners } from './boardConsents.ts'
import { consentStatuses, consentSubjects } from './consentWords.ts'
import { SignerList } from './SignerList.tsx'
import { useSubjects } from './useSubjects.ts'

interface ConsentForm extends Omit<BoardConsentForm, 'signers' | 'required_signers'> {
  signers: ConsentSigner[]
  /** Until it is typed, a new consent needs as many as the company's rule asks for. */
  required_signers?: string
}

const formOf = (consent?: BoardConsent): ConsentForm => ({
  title: consent?.title ?? '',
  description: consent?.description ?? '',
  subject_type: consent?.subject_type ?? 'company',
  subject_id: consent?.subject_id ?? null,
  status: consent?.status ?? 'draft',
  effective_date: consent?.effective_date ?? '',
  body_markdown: consent?.body_markdown ?? '',
  document_url: consent?.document_url ?? '',
  required_signers: consent && String(consent.required_signers || ''),
  signers: consent ? readSigners(consent) : [],
})

interface ConsentDialogProps {
  /** None adds a consent. */
  consent?: BoardConsent
  onClose: () => void
}

export function ConsentDialog({ consent, onClose }: ConsentDialogProps) {
  const { companyId, settings } = useEquity()
  const subjects = useSubjects(companyId)
  const [form, set] = useFields(() => formOf(consent))

  const { seats } = useBoardSeats(companyId)
  const voters = seats.filter((seat) => sitsAndVotes(seat, localToday())).length
  const usual = voters > 0 ? String(votesNeeded[settings.board.votingThreshold](voters)) : ''
  const required = form.required_signers ?? usual

  const saveBoardConsent = async () => {
    const signers = form.signers.filter(({ name }) => name.trim())
    const required_signers = Math.round(toNumber(required))
    const values = { ...readBoardConsent({ ...form, signers, required_signers }), signers }
    if (!values.title) return { title: 'Every consent has a title.' }
    if (values.document_url && !/^https?:$/.test(URL.parse(values.document_url)?.protocol ?? '')) {
      return { document_url: 'Enter the whole address, beginning with https://.' }
    }
    await consentRecords.save(consent, { company_id: companyId, ...values })
  }

  const records = subjects[form.subject_type]
  return (
    <FormDialog
      title={consent ? 'Edit consent' : 'Add consent'}
      description={
        consent?.status === 'circulated' &&
        'The directors have this text before them. Circulate it again after a change.'
      }
      submitLabel={consent ? 'Save' : 'Add consent'}
      onSubmit={saveBoardConsent}
      onClose={onClose}
    >
      <Field label="Title" name="title" className="col-span-2">
        <Input
          placeholder="Approval of the Series A"
          value={form.title}
          onValueChange={(title) => set({ title })}
        />
      </Field>
      <Field label="About" name="subject_type">
        <Select
          options={optionsOf(consentSubjects)}
          value={form.subject_type}
          onValueChange={(subject_type) => set({ subject_type, subject_id: null })}
        />
      </Field>
      {records ? (
        <Field label={consentSubjects[form.subject_type]} name="subject_id" optional>
          <Combobox
            options={records.map(({ id, name }) => ({ value: id, text: name }))}
            value={form.subject_id}
            onValueChange={(subject_id) => set({ subject_id })}
          />
        </Field>
      ) : (
        <div />
      )}
      <Field label="Status" name="status">
        <Select
          options={optionsOf(consentStatuses)}
          value={form.status}
          onValueChange={(status) => set({ status })}
        />
      </Field>
      <Field label="Effective from" name="effective_date" optional>
        <DatePicker
          value={form.effective_date || null}
          onValueChange={(day) => set({ effective_date: day ?? '' })}
        />
      </Field>
      <Field label="Summary" name="description" optional className="col-span-2">
        <Input value={form.description} onValueChange={(description) => set({ description })} />
      </Field>
      <Field label="Resolution" name="body_markdown" optional className="col-span-2">
        <Textarea
          placeholder="RESOLVED, that …"
          value={form.body_markdown}
          onChange={(event) => set({ body_markdown: event.target.value })}
        />
      </Field>
      <SignerList signers={form.signers} onChange={(signers) => set({ signers })} />
      <Field label="Signatures needed" name="required_signers" optional>
        <NumericInput value={required} onChange={(required_signers) => set({ required_signers })} />
      </Field>
      <Field label="Signed PDF" name="document_url" optional>
        <Input
          placeholder="https://"
          value={form.document_url}
          onValueChange={(document_url) => set({ document_url })}
        />
      </Field>
    </FormDialog>
  )
}
