import type { OptionGrant } from '../records/grants.ts'

/** Whose grant it is, and of which type, in the first cell of a table's row. */
export function GrantHolder({ grant }: { grant: OptionGrant }) {
  return (
    <>
      <span className="font-medium">{grant.recipient_name}</span>{' '}
      <span className="text-muted-foreground text-xs uppercase">{grant.grant_type}</span>
    </>
  )
}
