/*
 * Gathers the last seven days' figures, a card for each page and the history of the app. The cards
 * and the history share one list of sections: the cards count their state in it, and the history
 * looks up in it which page a section belongs to. Sharing starts from a card, which sets the page
 * that the link dialog is opened for. Who can't edit gets `Read` instead of `Write` and no button
 * to share.
 */
import { Link2 } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { History } from '#core/history/History.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { LoadingFigures } from '#core/ui/Figure.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { plural } from '#lib/text.ts'
import { isShown } from '../editor/sectionState.ts'
import { LinkDialog } from '../links/LinkDialog.tsx'
import { FigureTotals } from '../parts/FigureTotals.tsx'
import { type PageKey, pages } from '../parts/pages.ts'
import { useOfferly } from '../parts/useOfferly.ts'
import { useFigures } from '../records/figures.ts'
import { type Section as PageSection, sections } from '../records/sections.ts'

/**
 * Fragments of a sentence, without a capital or a full stop. A new entry needs the same form.
 */
const words = {
  taken_off: 'took off its page',
  commented: 'commented on',
  opened: 'opened, for the first time,',
  ended: 'ended the link',
}

/** How the pages stand, and what came of them in the last week. */
export default function Dashboard() {
  const { open } = useFrame()
  const { workspaceId, canEdit } = useOfferly()
  // The whole workspace's sections come in one list, and each card filters out its own page.
  const { query } = sections.useList(workspaceId)
  // Doubles as the switch of the dialog: a page key opens it for that page, and `undefined` closes
  // it.
  const [shared, setShared] = useState<PageKey>()
  return (
    <>
      <Section title="The last seven days">
        <QueryView
          query={useFigures(7)}
          failure="The visits could not be counted."
          loading={<LoadingFigures count={4} />}
        >
          {(figures) => <FigureTotals figures={figures} />}
        </QueryView>
      </Section>
      <Section title="Your pages">
        <QueryView query={query} failure="The pages could not be loaded.">
          {(rows) => (
            <ul className="grid gap-3 @2xl/view:grid-cols-3">
              {pages.map(({ key, label, icon: Icon, purpose }) => (
                <li key={key}>
                  <Card className="flex h-full flex-col gap-2">
                    <p className="flex items-center gap-2 font-medium">
                      <Icon aria-hidden className="size-4 text-muted-foreground" /> {label}
                    </p>
                    <p className="text-muted-foreground">{purpose}</p>
                    <p>{standing(rows.filter(({ page }) => page === key))}</p>
                    <div className="mt-auto flex gap-2 pt-1">
                      <Button size="sm" variant="outline" onClick={() => open(`${key}-editor`)}>
                        {canEdit ? 'Write' : 'Read'}
                      </Button>
                      {canEdit && (
                        <Button size="sm" variant="ghost" onClick={() => setShared(key)}>
                          <Link2 aria-hidden /> Share
                        </Button>
                      )}
                    </div>
                  </Card>
                </li>
              ))}
            </ul>
          )}
        </QueryView>
      </Section>
      {workspaceId && (
        <Section title="What happened">
          <History
            of={{ workspaceId, app: 'offerly' }}
            words={words}
            onOpen={({ record_table, record_id }) => {
              // An entry of the history knows its table and id but not the page, which the address
              // of an editor needs. So the page is looked up among the loaded sections. It stays
              // `undefined` while they load, or when the section is no longer in the list, and
              // then a click on the entry opens nothing. Links and templates are told by their
              // table and need no page.
              const page = query.data?.find(({ id }) => id === record_id)?.page
              if (record_table === 'offerly_shared_links') open('links')
              else if (record_table === 'offerly_templates') open('templates')
              else if (page) open(`${page}-editor/${record_id}`)
            }}
          />
        </Section>
      )}
      {shared && workspaceId && (
        <LinkDialog workspaceId={workspaceId} page={shared} onClose={() => setShared(undefined)} />
      )}
    </>
  )
}

/**
 * Sums up one page in a line. With five sections, of which three are shown now and one has
 * changes, it reads “3 of 5 sections published, 1 with changes”.
 */
function standing(rows: readonly PageSection[]): string {
  if (rows.length === 0) return 'Nothing written yet'
  // Asks `isShown` with the present time rather than reading the status, so the schedule of a
  // section can count as well. The number is as fresh as the last render.
  const published = rows.filter((section) => isShown(section, Date.now())).length
  // Counted apart from the line above, over all rows, so one section can be in both numbers.
  const changed = rows.filter(({ has_changes }) => has_changes).length
  // Without changes the second part is `false`, and the filter drops it before joining, so no
  // comma is left at the end.
  return [
    `${published} of ${plural(rows.length, 'section')} published`,
    changed > 0 && `${changed} with changes`,
  ]
    .filter(Boolean)
    .join(', ')
}
