import { type ReactNode, useState } from 'react'
import { Button } from './Button.tsx'
import { cn } from './cn.ts'
import { Input } from './Input.tsx'
import { type Options, Select } from './Select.tsx'

export interface JurisdictionRegion {
  code: string
  label: string
  flag?: ReactNode
  /** Each is both what is shown and what is stored. */
  jurisdictions: string[]
}

/** Regions that stand for themselves, or several under a geographic title. */
export type JurisdictionLayout = (
  | JurisdictionRegion
  | { title: string; regions: JurisdictionRegion[] }
)[]

interface JurisdictionSelectProps {
  layout: JurisdictionLayout
  value: string
  onChange: (text: string) => void
  /** Once a choice is made: at once from the list, on leaving the field when typed. */
  onCommit?: (text: string) => void
  id?: string
  placeholder?: string
  disabled?: boolean
  className?: string
}

const other = '\u0000other'

function optionsOf(layout: JurisdictionLayout): Options {
  const optionsIn = ({ jurisdictions }: JurisdictionRegion) =>
    jurisdictions.map((name) => ({ value: name, label: name }))
  const heading = ({ flag, label }: JurisdictionRegion) => (
    <span className="flex items-center gap-1.5">
      {flag}
      {label}
    </span>
  )
  const groups = layout.flatMap((entry) =>
    'regions' in entry
      ? entry.regions.map((region, i) => ({
          label: (
            <>
              {i === 0 && (
                <span className="mb-1 block text-2xs uppercase tracking-wide">{entry.title}</span>
              )}
              {heading(region)}
            </>
          ),
          options: optionsIn(region),
        }))
      : [{ label: heading(entry), options: optionsIn(entry) }],
  )
  return [...groups, { value: other, label: 'Other (type your own)…' }]
}

/** A known jurisdiction from the list, or any other in the user's own words. */
export function JurisdictionSelect({
  layout,
  value,
  onChange,
  onCommit,
  id,
  placeholder = 'Select jurisdiction',
  disabled,
  className,
}: JurisdictionSelectProps) {
  const known = new Set(
    layout
      .flatMap((entry) => ('regions' in entry ? entry.regions : [entry]))
      .flatMap((region) => region.jurisdictions),
  )
  const [typing, setTyping] = useState(value !== '' && !known.has(value))

  if (typing) {
    return (
      <div className={cn('flex items-center gap-2', className)}>
        <Input
          id={id}
          value={value}
          onValueChange={onChange}
          onBlur={() => onCommit?.(value)}
          placeholder="Type a jurisdiction"
          autoFocus={value === ''}
          disabled={disabled}
        />
        <Button
          variant="outline"
          size="sm"
          disabled={disabled}
          onClick={() => {
            setTyping(false)
            if (!known.has(value)) onChange('')
          }}
        >
          Pick from list
        </Button>
      </div>
    )
  }
  return (
    <Select
      id={id}
      options={optionsOf(layout)}
      value={known.has(value) ? value : null}
      placeholder={placeholder}
      disabled={disabled}
      className={className}
      onValueChange={(choice) => {
        if (choice === other) {
          setTyping(true)
          onChange('')
          return
        }
        onChange(choice)
        onCommit?.(choice)
      }}
    />
  )
}
