import { Paperclip } from 'lucide-react'
import { useRef, useState } from 'react'
import { useS3Upload } from '#core/files/useS3Upload.ts'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Progress } from '#core/ui/Progress.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { localToday } from '#lib/day.ts'
import { withFreeNotes } from '#lib/notes/blocks.ts'
import { toNumber } from '#lib/number.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { MoneyInput } from '../../parts/MoneyInput.tsx'
import { useFields } from '../../parts/useFields.ts'
import { removeStoredFile } from '../../records/documents.ts'
import { useRounds } from '../../records/rounds.ts'
import { useValuations, type Valuation, valuationRecords } from '../../records/valuations.ts'
import { methodologies } from './methodologies.ts'
import { checkReportFile, reportFileKinds, reportKey } from './reportFile.ts'
import {
  buildValuationRecord,
  defaultExpiry,
  emptyValuationForm,
  formOfValuation,
  valuationTermsOf,
} from './valuationRecord.ts'

interface ValuationDialogProps {
  /** None records a new one. */
  valuation?: Valuation
  onClose: () => void
}

/** What an appraiser said a share is worth, until when that holds, and the report behind it. */
export function ValuationDialog({ valuation, onClose }: ValuationDialogProps) {
  const { companyId, format } = useEquity()
  const { currentWorkspace } = useWorkspace()
  const { rounds } = useRounds(companyId)
  const { valuations, addValuation, setActive } = useValuations(companyId)
  const { upload, isUploading, progress } = useS3Upload('sharewick', currentWorkspace?.id ?? '')
  const [form, set] = useFields(() =>
    valuation ? formOfValuation(valuation) : emptyValuationForm(localToday()),
  )
  const [report, setReport] = useState<File>()
  const [takesOver, setTakesOver] = useState(true)
  const picker = useRef<HTMLInputElement>(null)
  const expiry =
    form.expiry_date === undefined ? defaultExpiry(form.valuation_date) : form.expiry_date
  // Otherwise the latest is in use, and a new one takes over by itself.
  const hasChosenOne = !valuation && valuations.some(({ is_active }) => is_active)

  const choose = (file: File | undefined) => {
    if (!file) return
    const problem = checkReportFile(file)
    if (problem) toast.error(problem)
    else setReport(file)
  }

  const saveValuation = async () => {
    if (!(toNumber(form.fmv_per_share) > 0)) return { fmv: 'What is one share worth?' }
    if (expiry && expiry <= form.valuation_date) {
      return { expiry: 'It expires after the valuation date.' }
    }
    const before = valuation?.report_url ?? null
    const reportUrl = report ? await storeReport(report) : before
    try {
      await save(reportUrl)
    } catch (error) {
      if (report) await removeStoredFile(reportUrl)
      throw error
    }
    if (report) await removeStoredFile(before)
  }

  const storeReport = async (file: File) => {
    if (!currentWorkspace) throw new Error('No workspace selected — cannot upload file')
    const contentType = file.type || 'application/octet-stream'
    const stored = await upload(reportKey(companyId, file), file, { contentType })
    if (!stored) throw new Error('File upload failed — valuation not saved')
    return stored.publicUrl
  }

  const save = async (reportUrl: string | null) => {
    if (valuation) {
      const terms = {
        ...valuationTermsOf(form, reportUrl, rounds),
        notes: withFreeNotes(valuation.notes, form.notes),
      }
      return valuationRecords.save(valuation, { company_id: companyId, ...terms })
    }
    const added = await addValuation(buildValuationRecord(form, companyId, reportUrl, rounds))
    // The valuation is on record by now, whatever becomes of the choice.
    if (hasChosenOne && takesOver) await setActive(added.id).catch(() => {})
  }

  // "Fair market valuation" within a sentence; "409A" and "HMRC" stay as they are.
  const label = format.profile.valuationLabel.replace(/^[A-Z](?=[a-z])/, (first) =>
    first.toLowerCase(),
  )
  return (
    <FormDialog
      title={valuation ? `Correct the ${label}` : `New ${label}`}
      submitLabel={valuation ? 'Save' : 'Record valuation'}
      onSubmit={saveValuation}
      onClose={onClose}
    >
      <Field label="Value per share" name="fmv">
        <MoneyInput
          perShare
          required
          value={form.fmv_per_share}
          onChange={(fmv_per_share) => set({ fmv_per_share })}
        />
      </Field>
      <Field label="Equity value" optional>
        <MoneyInput
          value={form.total_equity_value}
          onChange={(total_equity_value) => set({ total_equity_value })}
        />
      </Field>
      <Field label="Valuation date" name="date">
        <DatePicker
          required
          max={localToday()}
          value={form.valuation_date}
          onValueChange={(day) => set({ valuation_date: day ?? localToday() })}
        />
      </Field>
      <Field label="Expires" name="expiry" optional>
        <DatePicker value={expiry} onValueChange={(expiry_date) => set({ expiry_date })} />
      </Field>
      <Field label="Method">
        <Select
          options={methodologies.map(({ value, label: text }) => ({ value, label: text }))}
          value={form.methodology}
          onValueChange={(methodology) => set({ methodology })}
        />
      </Field>
      <Field label="Appraiser" optional>
        <Input
          value={form.valuation_firm}
          onValueChange={(valuation_firm) => set({ valuation_firm })}
        />
      </Field>
      <Field label="Notes" optional className="col-span-2">
        <Textarea value={form.notes} onChange={(event) => set({ notes: event.target.value })} />
      </Field>
      <div className="col-span-2 flex items-center gap-3">
        <Button variant="outline" size="sm" onClick={() => picker.current?.click()}>
          <Paperclip aria-hidden />
          {report || valuation?.report_url ? 'Replace the report' : 'Attach the report'}
        </Button>
        {isUploading ? (
          <Progress label={report?.name} value={progress} className="min-w-0 flex-1" />
        ) : (
          <span className="min-w-0 truncate text-muted-foreground">{report?.name}</span>
        )}
        <input
          ref={picker}
          type="file"
          hidden
          aria-label="Report file"
          accept={reportFileKinds}
          onChange={(event) => {
            choose(event.target.files?.[0])
            event.target.value = ''
          }}
        />
      </div>
      {hasChosenOne && (
        <Checkbox
          className="col-span-2"
          label="Use it from now on"
          description="New grants and alerts follow the valuation in use."
          checked={takesOver}
          onCheckedChange={setTakesOver}
        />
      )}
    </FormDialog>
  )
}
