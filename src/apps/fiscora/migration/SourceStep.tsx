import { Button } from '#core/ui/Button.tsx'
import { OptionCardPicker } from '#core/ui/OptionCardPicker.tsx'
import { migrationSources } from '#lib/ledger/migration/sources.ts'

interface SourceStepProps {
  value: string | undefined
  onValueChange: (id: string) => void
  onContinue: () => void
}

const options = migrationSources.map(({ id, label, dateOrder }) => ({
  value: id,
  label,
  description: dateOrder === 'mdy' ? 'Writes dates as 12/31/2026' : 'Writes dates as 31/12/2026',
}))

export const SourceStep = ({ value, onValueChange, onContinue }: SourceStepProps) => (
  <section className="flex flex-col gap-4">
    <div>
      <h2 className="font-semibold text-base">Where do your books come from?</h2>
      <p className="text-muted-foreground">
        You give this company the files that the old program exports. You see what each of them
        holds before anything is written.
      </p>
    </div>
    <OptionCardPicker
      aria-label="Kind of program"
      options={options}
      value={value ?? ''}
      onChange={onValueChange}
    />
    <Button className="w-fit" disabled={!value} onClick={onContinue}>
      Continue
    </Button>
  </section>
)
