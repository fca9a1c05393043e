import { ImagePlus, X } from 'lucide-react'
import { useRef } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { chooseLogo } from './chooseLogo.ts'
import type { UpdateDraft } from './updateDraft.ts'

interface UpdateFormProps {
  draft: UpdateDraft
  onChange: (values: Partial<UpdateDraft>) => void
  asOfDate: Day
  onAsOfDate: (day: Day) => void
  /** The closed rounds, earliest first. */
  rounds: readonly { id: string; name: string }[]
  pinnedRoundId: string
  onPin: (roundId: string) => void
}

/** The company's own words, and what the figures beside them show. */
export function UpdateForm({
  draft,
  onChange,
  asOfDate,
  onAsOfDate,
  rounds,
  pinnedRoundId,
  onPin,
}: UpdateFormProps) {
  const text = (key: keyof UpdateDraft) => ({
    value: draft[key],
    onChange: (event: { target: { value: string } }) => onChange({ [key]: event.target.value }),
  })
  return (
    <div className="flex flex-col gap-4">
      <div className="grid grid-cols-2 gap-3">
        <Field label="Period">
          <Input {...text('periodLabel')} placeholder="Investor Update" />
        </Field>
        <Field label="Figures of">
          <DatePicker
            max={localToday()}
            value={asOfDate}
            onValueChange={(day) => day && onAsOfDate(day)}
          />
        </Field>
      </div>
      <Field label="Highlights" help="Begin a line with “-” for a point.">
        <Textarea
          {...text('highlights')}
          className="max-h-96 min-h-28"
          placeholder="What went well, the best first"
        />
      </Field>
      <Field label="Lowlights">
        <Textarea
          {...text('lowlights')}
          className="max-h-96"
          placeholder="What didn’t, and what you do about it"
        />
      </Field>
      <Field label="Asks">
        <Textarea
          {...text('asks')}
          className="max-h-96"
          placeholder="How your investors can help"
        />
      </Field>
      {rounds.length > 1 && (
        <Field label="Rounds shown" help="Later ones stay out of the figures.">
          <Select
            value={pinnedRoundId}
            onValueChange={onPin}
            options={[
              { value: 'latest', label: 'All closed rounds' },
              ...rounds.slice(0, -1).map(({ id, name }) => ({ value: id, label: `Up to ${name}` })),
            ]}
          />
        </Field>
      )}
      <Field label="Prepared by">
        <Input {...text('preparedBy')} />
      </Field>
      <Field label="Contact" help="Stands at the foot of the page.">
        <Input {...text('footerContact')} placeholder="Name, e-mail, phone" />
      </Field>
      <LogoField logo={draft.logo} onChange={(logo) => onChange({ logo })} />
    </div>
  )
}

function LogoField({ logo, onChange }: { logo: string; onChange: (logo: string) => void }) {
  const input = useRef<HTMLInputElement>(null)
  const take = async (file: File | undefined) => {
    if (!file) return
    try {
      onChange(await chooseLogo(file))
      toast.success('Logo updated')
    } catch (error) {
      toast.error((error as Error).message)
    }
  }
  return (
    <Field label="Logo">
      <div className="flex items-center gap-2">
        {logo && (
          <img
            src={logo}
            alt=""
            className="h-8 max-w-28 rounded border bg-white object-contain p-1"
          />
        )}
        <Button variant="outline" onClick={() => input.current?.click()}>
          <ImagePlus aria-hidden /> {logo ? 'Replace' : 'Choose a logo'}
        </Button>
        {logo && <IconButton icon={X} label="Remove logo" onClick={() => onChange('')} />}
        <input
          ref={input}
          type="file"
          hidden
          aria-label="Logo file"
          accept="image/png,image/jpeg,image/webp,image/svg+xml"
          onChange={(event) => {
            void take(event.target.files?.[0])
            event.target.value = ''
          }}
        />
      </div>
    </Field>
  )
}
