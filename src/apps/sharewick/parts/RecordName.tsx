import { cn } from '#core/ui/cn.ts'

interface RecordNameProps {
  name: string
  archived_at: string | null
}

/** The name of a record in its row, struck through once the record is archived. */
export function RecordName({ name, archived_at }: RecordNameProps) {
  return (
    <span className={cn('font-medium', archived_at && 'text-muted-foreground line-through')}>
      {name}
    </span>
  )
}
