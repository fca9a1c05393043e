/*
 * A button that opens a searchable list of deals and reports the id of the one that is pressed.
 * The search text and the open state live here; the deals come from useDealChoices, which is asked
 * again as either changes. What then happens to the thread is up to onChoose.
 */
import { useState } from 'react'
import { useDealChoices } from '#apps/dealwright/public.ts'
import { AppIcon } from '#core/apps/AppIcon.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { useMailLocale } from '../texts/useMailLocale.tsx'

/** Shows a thread on a deal. Its subject, its preview and its people are then for the whole workspace, which it says. */
export function DealMenu({
  workspaceId,
  onChoose,
}: {
  workspaceId: string
  onChoose: (dealId: string) => unknown
}) {
  const { t } = useMailLocale()
  const [isOpen, setOpen] = useState(false)
  // It outlives the closing of the menu, so the last search stands there again when it opens.
  const [sought, setSought] = useState('')
  // While the menu is closed the hook gets undefined for the workspace, but it is still called, as
  // hooks must run in the same order at every render.
  const deals = useDealChoices(isOpen ? workspaceId : undefined, sought)
  return (
    <Popover
      open={isOpen}
      onOpenChange={setOpen}
      title={t('handoff.dealTitle')}
      className="w-72"
      trigger={
        <Button variant="outline" size="sm">
          <AppIcon appId="dealwright" className="size-4" />
          Dealwright
        </Button>
      }
    >
      <p className="mb-2 text-muted-foreground text-xs">{t('handoff.dealShared')}</p>
      <Input
        value={sought}
        onValueChange={setSought}
        placeholder={t('handoff.findDeal')}
        aria-label={t('handoff.findDeal')}
      />
      <div className="mt-2 grid max-h-60 overflow-y-auto">
        {deals.map(({ id, title }) => (
          <Button
            key={id}
            variant="ghost"
            className="justify-start"
            onClick={() => {
              // The menu closes first and doesn't wait for what onChoose returns.
              setOpen(false)
              onChoose(id)
            }}
          >
            <span className="truncate">{title}</span>
          </Button>
        ))}
        {deals.length === 0 && <p className="text-muted-foreground">{t('handoff.noDeals')}</p>}
      </div>
    </Popover>
  )
}
