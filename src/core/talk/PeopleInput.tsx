import { X } from 'lucide-react'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { useColleagues } from './useColleagues.ts'
import { usePeople } from './usePeople.ts'

interface PeopleInputProps {
  value: readonly string[]
  onChange: (ids: string[]) => void
  /** Who can't be chosen. */
  without?: readonly (string | null)[]
  'aria-label'?: string
}

/** Any number of colleagues. Those who left stay named until somebody takes them out. */
export function PeopleInput({ value, onChange, without = [], ...props }: PeopleInputProps) {
  const colleagues = useColleagues().filter(
    ({ role, userId }) => role !== 'guest' && !value.includes(userId) && !without.includes(userId),
  )
  const person = usePeople(value)
  return (
    <div className="flex flex-col gap-1.5">
      {value.length > 0 && (
        <ul className="flex flex-wrap gap-1.5">
          {value.map((id) => {
            const { name, avatarUrl } = person(id)
            return (
              <li
                key={id}
                className="flex h-7 min-w-0 items-center gap-1.5 rounded-full border bg-card pr-1 pl-1"
              >
                <Avatar name={name} src={avatarUrl} className="size-5" />
                <span className="truncate">{name}</span>
                <button
                  type="button"
                  aria-label={`Remove ${name}`}
                  className="flex size-5 items-center justify-center rounded-full text-muted-foreground hover:bg-accent hover:text-foreground"
                  onClick={() => onChange(value.filter((other) => other !== id))}
                >
                  <X aria-hidden className="size-3.5" />
                </button>
              </li>
            )
          })}
        </ul>
      )}
      <Combobox
        {...props}
        value={null}
        placeholder="Add a colleague…"
        emptyText="Nobody else can be asked."
        options={colleagues.map(({ userId, name, email }) => ({
          value: userId,
          text: name,
          detail: email,
        }))}
        onValueChange={(id) => onChange([...value, id])}
      />
    </div>
  )
}
