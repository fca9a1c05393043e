/*
 * Loads a template in two parts and then offers what the viewer may do with it. ListingPage asks
 * for the marketplace row and the listing text side by side, and hands both to Page once they are
 * there. Page derives from the row whether the template can be installed or has to be bought
 * first, and the same result decides whether it can be rated. Installing makes a copy and opens
 * that copy, while reporting opens a dialog on top of the page.
 */
import { useQuery } from '@tanstack/react-query'
import { ChevronLeft, Download, FileQuestionMark, Flag, ShoppingCart, Star } from 'lucide-react'
import { useState } from 'react'
import { RichText } from '#core/richText/RichText.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useFixed } from '#core/ui/numberLocale.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { withoutEmptyHeadings } from '#lib/templates/fillTemplate.ts'
import { plural } from '#lib/text.ts'
import { templateViews } from '../composer/templateKit.tsx'
import { categoryName, countryName, languageName } from '../parts/choices.ts'
import { usePatternly } from '../parts/usePatternly.ts'
import {
  buyTemplate,
  type Listing,
  listing,
  type MarketTemplate,
  marketplace,
  rateTemplate,
} from '../records/market.ts'
import { copyTemplate } from '../records/templates.ts'
import { Cover } from './Cover.tsx'
import { Price } from './Price.tsx'
import { ReportTemplateDialog } from './ReportTemplateDialog.tsx'

interface ListingPageProps {
  id: string
  onBack: () => void
  onOpen: (templateId: string) => void
}

/** A template that isn't one's own: how it reads, what others think of it, and the way to have it. */
export function ListingPage({ id, onBack, onOpen }: ListingPageProps) {
  // Both queries start on the first render, although their results are unwrapped one inside the
  // other; the text doesn't wait for the row.
  const { workspaceId } = usePatternly()
  const query = useQuery(marketplace(workspaceId, { ids: [id] }))
  const text = useQuery(listing(id, workspaceId))
  // An empty list is declared not empty on purpose: it has to reach the function below, which
  // finds no first row and says that the template is gone, with a way back.
  return (
    <QueryView query={query} failure="The template could not be loaded." isEmpty={() => false}>
      {([row]) =>
        row ? (
          <QueryView query={text} failure="The template could not be loaded.">
            {(found) => found && <Page row={row} text={found} onBack={onBack} onOpen={onOpen} />}
          </QueryView>
        ) : (
          <EmptyState
            icon={FileQuestionMark}
            title="This template isn’t in the marketplace any more"
            actionLabel="Back"
            onAction={onBack}
          />
        )
      }
    </QueryView>
  )
}

/**
 * The id is left out because the row already carries it as template_id, which the actions below
 * use.
 */
interface PageProps extends Omit<ListingPageProps, 'id'> {
  row: MarketTemplate
  /**
   * Holds what the row doesn't supply here: the description, the body, whether that body is whole,
   * and the viewer's own rating.
   */
  text: Listing
}

function Page({ row, text, onBack, onOpen }: PageProps) {
  // canEdit governs installing and buying alone. Rating and reporting stay available without it,
  // as long as the template belongs to another workspace.
  const { workspaceId = '', userId = '', canEdit } = usePatternly()
  const write = useFixed()
  // Install and Buy share this state, which works because just one of the two buttons is rendered
  // at a time. A failed purchase is caught inside the callback, whereas a failed copy is passed on
  // to run.
  const [busy, run] = useBusy()
  // The dialog is mounted only while this is true, so each opening starts with a fresh form.
  const [isReporting, setReporting] = useState(false)
  const isPaid = row.price_minor > 0
  // A price of 0 gives true at once. A price of 500 gives false until the workspace has bought the
  // template, and then the Buy button gives way to Install and the rating stars appear.
  const mayInstall = !isPaid || row.is_bought || row.is_own
  // A body with missing or empty content counts as having no beginning. If the text isn't whole
  // either, the reader is told that it is too short for a preview instead of being invited to read
  // on.
  const begins = Boolean(text.body.content?.length)
  // Falsy entries are filtered out so that no separator is left dangling: an empty list of
  // jurisdictions joins to an empty string and vanishes, as do minutes of 0 or null.
  const facts = [
    categoryName(row.category_id),
    languageName(row.primary_language),
    row.jurisdiction_codes.map(countryName).join(', '),
    row.estimated_minutes && `${plural(row.estimated_minutes, 'minute')} to fill in`,
  ].filter(Boolean)
  // In the rating below, stars are filled up to the own rating but just one is pressed: with a
  // rating of 3, stars 1 to 3 are filled and only the third is marked as pressed. Without a rating
  // the comparison runs against 0 and none is filled.
  return (
    <div className="grid grid-cols-[minmax(0,1fr)_18rem] items-start gap-6 max-lg:grid-cols-1">
      <div className="flex min-w-0 flex-col gap-4">
        <header className="flex items-start gap-2">
          <IconButton icon={ChevronLeft} size="icon-sm" label="Back" onClick={onBack} />
          <div className="min-w-0">
            <h2 dir="auto" className="font-semibold text-lg">
              {row.title}
            </h2>
            <p className="text-muted-foreground">
              {row.publisher} · {facts.join(' · ')}
            </p>
          </div>
        </header>
        <Cover address={row.cover_image_url} className="aspect-auto max-h-64 w-auto self-start" />
        {row.summary && <p>{row.summary}</p>}
        {text.description && <p className="whitespace-pre-line">{text.description}</p>}
        <div className="rounded-lg border bg-card p-6">
          {begins && <RichText content={withoutEmptyHeadings(text.body)} views={templateViews} />}
          {!text.isWhole && (
            <p className={cn('text-center text-muted-foreground', begins && 'mt-6 border-t pt-4')}>
              {begins
                ? 'This is how it begins. Buy it to read on.'
                : 'It is too short to show a part of it.'}
            </p>
          )}
        </div>
      </div>
      <aside className="flex flex-col gap-4 rounded-lg border bg-card p-4">
        <p className="font-semibold text-xl">
          <Price minor={row.price_minor} currency={row.currency} />
        </p>
        {canEdit &&
          !row.is_own &&
          (mayInstall ? (
            <Button
              busy={busy}
              onClick={() =>
                run(async () => {
                  // Handed to copyTemplate along with the ids, so the wording is chosen here and
                  // not in the records.
                  const success = 'Template installed in your workspace'
                  // The copy must be finished first, since its result is the id to open: the page
                  // moves to the new template in the workspace, not to the one in the marketplace.
                  // If copying fails, nothing is opened.
                  onOpen(await copyTemplate(row.template_id, workspaceId, success))
                })
              }
            >
              <Download aria-hidden /> Install
            </Button>
          ) : (
            <>
              <Button
                busy={busy}
                onClick={() => run(() => buyTemplate(row.template_id, workspaceId).catch(() => {}))}
              >
                <ShoppingCart aria-hidden /> Buy
              </Button>
              <p className="text-muted-foreground text-xs">
                For your whole workspace. You can give it back within 14 days, until the first
                document is made of it.
              </p>
            </>
          ))}
        {row.is_own && <Notice title="This is your own">Others see it like this.</Notice>}
        {row.is_bought && <Badge tone="success">Your workspace has it</Badge>}
        <div>
          <p className="font-medium">
            {row.rating_count > 0
              ? `${write(row.avg_rating)} of 5, by ${plural(row.rating_count, 'person', 'people')}`
              : 'Not rated yet'}
          </p>
          <p className="text-muted-foreground text-xs">
            {plural(row.install_count, 'install')} · {plural(row.view_count, 'view')}
          </p>
        </div>
        {!row.is_own && mayInstall && (
          <fieldset className="flex flex-col gap-1">
            <legend className="text-muted-foreground text-xs">Your rating</legend>
            <div className="flex">
              {[1, 2, 3, 4, 5].map((stars) => (
                <button
                  key={stars}
                  type="button"
                  aria-label={plural(stars, 'star')}
                  aria-pressed={text.ownRating === stars}
                  onClick={() => void rateTemplate(row.template_id, userId, stars)}
                  className="flex size-7 items-center justify-center rounded-sm text-warning hover:bg-accent"
                >
                  <Star
                    aria-hidden
                    className={cn('size-4', stars <= (text.ownRating ?? 0) && 'fill-current')}
                  />
                </button>
              ))}
            </div>
          </fieldset>
        )}
        {!row.is_own && (
          <Button
            variant="ghost"
            size="sm"
            className="self-start text-muted-foreground"
            onClick={() => setReporting(true)}
          >
            <Flag aria-hidden /> Report
          </Button>
        )}
      </aside>
      {isReporting && (
        <ReportTemplateDialog templateId={row.template_id} onClose={() => setReporting(false)} />
      )}
    </div>
  )
}
