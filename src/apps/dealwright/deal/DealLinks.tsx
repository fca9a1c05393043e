/*
 * Lists what other apps have linked to one deal, each with its app’s icon, title and snippet, and
 * lets those who may edit remove a link. The rows come from dealLinks by deal id, and removal goes
 * back there by the id of the row.
 */
import { Trash2 } from 'lucide-react'
import { AppIcon } from '#core/apps/AppIcon.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { readObject, readText } from '#lib/read.ts'
import { useCrm } from '../records/crm.ts'
import { dealLinks } from '../records/dealLinks.ts'

/** What of other apps belongs to a deal. It tells what its sharer chose to show, and opens nothing of theirs. */
export function DealLinks({ dealId }: { dealId: string }) {
  const { canEdit } = useCrm()
  const { rows } = dealLinks.useList(dealId)
  // Leaves out the heading too. The snippet below is read out of entity_metadata with empty text
  // to fall back on, so a link without one still shows its title.
  if (rows.length === 0) return null
  return (
    <section aria-label="Linked from other apps" className="grid gap-2">
      <h3 className="font-medium">Linked from other apps</h3>
      {rows.map(({ id, app_key, entity_title, entity_metadata }) => (
        <div key={id} className="flex items-start gap-2 rounded-md border p-2">
          <AppIcon appId={app_key} className="mt-0.5 size-4" />
          <span className="min-w-0 flex-1">
            <span className="block truncate">{entity_title}</span>
            <span className="line-clamp-2 text-muted-foreground text-xs">
              {readText(readObject(entity_metadata).snippet, '')}
            </span>
          </span>
          {canEdit && (
            <IconButton
              variant="ghost"
              size="icon-sm"
              icon={Trash2}
              label={`Remove ${entity_title}`}
              onClick={() => dealLinks.remove(id)}
            />
          )}
        </div>
      ))}
    </section>
  )
}
