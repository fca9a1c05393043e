import { Plus, Trash2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { numberText, toNumber } from '#lib/number.ts'

interface EntryField<Entry> {
  key: keyof Entry & string
  label: string
  kind: 'text' | 'number' | 'switch' | 'choice'
  /** Words of the choices by what is stored. */
  options?: Readonly<Record<string, string>>
  placeholder?: string
  suffix?: string
}

interface EntryListProps<Entry extends { id: string }> {
  fields: readonly EntryField<Entry>[]
  entries: readonly Entry[]
  onChange: (entries: Entry[]) => void
  /** A new entry. */
  blank: () => Entry
  addLabel: string
  /** What such entries are for, while there is none. */
  hint: ReactNode
}

/** A short list that is typed in place, one row for each entry. */
export function EntryList<Entry extends { id: string }>({
  fields,
  entries,
  onChange,
  blank,
  addLabel,
  hint,
}: EntryListProps<Entry>) {
  const change = (id: string, key: string, value: unknown) =>
    onChange(entries.map((each) => (each.id === id ? { ...each, [key]: value } : each)))

  const control = (entry: Entry, { key, label, kind, ...field }: EntryField<Entry>) => {
    const value = entry[key]
    if (kind === 'switch') {
      return (
        <Switch
          aria-label={label}
          checked={value === true}
          onCheckedChange={(on) => change(entry.id, key, on)}
        />
      )
    }
    if (kind === 'choice') {
      return (
        <Select
          aria-label={label}
          value={String(value)}
          options={Object.entries(field.options ?? {}).map(([option, text]) => ({
            value: option,
            label: text,
          }))}
          onValueChange={(chosen) => change(entry.id, key, chosen)}
        />
      )
    }
    if (kind === 'number') {
      return (
        <NumericInput
          aria-label={label}
          value={numberText(value as number)}
          suffix={field.suffix}
          onChange={(text) => change(entry.id, key, toNumber(text))}
        />
      )
    }
    return (
      <Input
        aria-label={label}
        placeholder={field.placeholder ?? label}
        value={String(value ?? '')}
        onValueChange={(text) => change(entry.id, key, text)}
      />
    )
  }

  return (
    <div className="flex flex-col gap-3">
      {entries.length === 0 ? (
        <p className="text-muted-foreground">{hint}</p>
      ) : (
        <SettingList>
          {entries.map((entry) => (
            <div key={entry.id} className="flex items-center gap-2">
              {fields.map((field) => (
                <div
                  key={field.key}
                  className={field.kind === 'switch' ? 'shrink-0' : 'min-w-0 flex-1'}
                >
                  {control(entry, field)}
                </div>
              ))}
              <IconButton
                icon={Trash2}
                label="Remove"
                onClick={() => onChange(entries.filter(({ id }) => id !== entry.id))}
              />
            </div>
          ))}
        </SettingList>
      )}
      <Button
        variant="outline"
        className="self-start"
        onClick={() => onChange([...entries, blank()])}
      >
        <Plus aria-hidden /> {addLabel}
      </Button>
    </div>
  )
}
