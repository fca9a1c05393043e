/*
 * Lists the kept versions of a template and lets the user save, restore and compare them.
 * Restoring asks first, then fetches the text of that version and puts it in place of the
 * composer's text. Version number, revision and unsaved edits together decide whether a row is
 * what the composer shows now. The save and compare dialogs are mounted only while open and get
 * the composer's own text or save function, so unsaved words are taken into account.
 */
import { useQuery } from '@tanstack/react-query'
import { BookmarkPlus, GitCompareArrows } from 'lucide-react'
import { useState } from 'react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { queryClient } from '#core/data/queries.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { plural } from '#lib/text.ts'
import { type TemplateVersion, templateVersions, versionText } from '../../records/versions.ts'
import { CompareDialog } from '../CompareDialog.tsx'
import type { PanelProps } from '../ComposerPanel.tsx'
import { VersionDialog } from '../VersionDialog.tsx'

/** Every version that was kept, to go back to and to compare. */
export function VersionsPanel({ template, text }: PanelProps) {
  // Follows the version rows of this template alone, filtered by its id.
  useLiveRows(['patternly_template_versions'], 'template_id', template.id)
  const query = useQuery(templateVersions(template.id))
  const { shortMoment } = useNotation()
  // While open, the comparison gets the typed text as the current side. It is also told which
  // version equals that text, by matching revisions, but only when nothing is unsaved, since
  // unsaved words match no stored version.
  const [isComparing, setComparing] = useState(false)
  // While open, the version dialog receives a save function only if there are unsaved edits;
  // without any there is nothing to save beforehand.
  const [isSaving, setSaving] = useState(false)
  // Versions without a creator add no id to the lookup, and their row leaves the name out. Before
  // the data arrives the list is empty, so the hook still runs on every render.
  const nameOf = usePeople(query.data?.flatMap(({ created_by }) => created_by ?? []) ?? [])
  // Hands the text to the composer and writes no version itself, so the words being replaced are
  // kept only if they were saved before.
  const restore = async ({ id, version }: TemplateVersion) => {
    const isSure = await confirm({
      title: `Restore v${version}?`,
      description: `This replaces the current draft with the contents of v${version}. Save a snapshot first if you want to keep the current changes.`,
      confirmLabel: 'Restore',
    })
    // The text is fetched only after the user agrees, as the list rows are used here for their id
    // and number alone. The composer's text is replaced once the fetch has succeeded; if it fails,
    // the draft is untouched.
    if (isSure) text.replace(await queryClient.fetchQuery(versionText(id)))
  }
  return (
    <QueryView query={query} failure="The versions could not be loaded.">
      {(versions) => (
        <>
          <header className="flex items-center gap-2">
            <h3 className="font-medium">Version History</h3>
            <Badge>{plural(versions.length, 'snapshot')}</Badge>
          </header>
          <div className="flex flex-wrap gap-2">
            <Button size="sm" variant="outline" onClick={() => setSaving(true)}>
              <BookmarkPlus aria-hidden /> Save snapshot
            </Button>
            {versions.length > 0 && (
              <Button size="sm" variant="outline" onClick={() => setComparing(true)}>
                <GitCompareArrows aria-hidden /> Compare
              </Button>
            )}
          </div>
          {versions.length === 0 && (
            <p className="text-muted-foreground">
              No snapshots yet. Click "Save snapshot" to create one.
            </p>
          )}
          <ol className="flex flex-col gap-2">
            {versions.map((row) => {
              // The number alone decides the "current" badge, but not whether restoring is
              // offered. Take a template at version 3, revision 12: the row for version 3 with
              // revision 12 has no restore button while nothing is unsaved. Once the user types,
              // or the template moves on to revision 13, the row is still marked current and the
              // button appears, leading back to what was kept.
              const isCurrent = row.version === template.version
              // Whoever wrote on since the latest one may want to go back to it.
              const isShown = isCurrent && row.revision === template.revision && !text.isDirty
              return (
                <li key={row.id} className="rounded-lg border px-3 py-2">
                  <p className="flex flex-wrap items-center gap-1.5">
                    <Badge tone={isCurrent ? 'primary' : 'neutral'}>{`v${row.version}`}</Badge>
                    {isCurrent && <span className="text-muted-foreground text-xs">current</span>}
                    <span className="ml-auto text-muted-foreground text-xs">
                      {shortMoment(row.created_at)}
                    </span>
                  </p>
                  <p className="mt-1 truncate">{row.title}</p>
                  {row.created_by && (
                    <p className="text-muted-foreground text-xs">{nameOf(row.created_by).name}</p>
                  )}
                  {row.changelog && (
                    <p className="mt-1 line-clamp-2 text-muted-foreground text-xs">
                      {row.changelog}
                    </p>
                  )}
                  {!isShown && (
                    <Button
                      size="sm"
                      variant="ghost"
                      className="mt-1 -ml-2"
                      onClick={() => void restore(row)}
                    >
                      Restore this version
                    </Button>
                  )}
                </li>
              )
            })}
          </ol>
          {isSaving && (
            <VersionDialog
              template={template}
              save={text.isDirty ? text.save : undefined}
              onClose={() => setSaving(false)}
            />
          )}
          {isComparing && (
            <CompareDialog
              versions={versions}
              current={text.typed}
              sameAs={
                text.isDirty
                  ? undefined
                  : versions.find(({ revision }) => revision === template.revision)?.id
              }
              onClose={() => setComparing(false)}
            />
          )}
        </>
      )}
    </QueryView>
  )
}
