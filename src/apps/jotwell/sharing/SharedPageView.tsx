import { useCallback, useMemo } from 'react'
import { useParams } from 'react-router'
import { SignIconContext, type StoredIconRef } from '#core/icons/storedIcons.ts'
import { SharedView } from '#core/outside/SharedView.tsx'
import { readerViews } from '#core/richText/blocks/readerViews.tsx'
import { type NodeViews, RichText } from '#core/richText/RichText.tsx'
import { writeDate } from '#core/ui/dayText.ts'
import { readText } from '#lib/read.ts'
import type { SharedPage } from '#lib/richText/sharedPage.ts'
import { normalizeToggles } from '#lib/richText/storedDocument.ts'
import { coverBackground } from '../pages/covers/gradientCover.ts'
import { PageIcon } from '../pages/PageIcon.tsx'
import { publicAssetBatcher } from './publicAssetBatcher.ts'
import { SharedTableView } from './SharedTableView.tsx'
import { usePublicFile } from './usePublicFile.ts'

const usualViews = readerViews(usePublicFile)

const viewsOf = ({ tables }: SharedPage): NodeViews => ({
  ...usualViews,
  inlineDatabase: ({ attrs }) => {
    const table = tables[readText(attrs?.databaseId, '')]
    return table && <SharedTableView table={table} />
  },
  // What another page is called belongs to that page.
  pageLink: () => null,
  pageMention: () => <span className="text-muted-foreground">another page</span>,
})

/** A shared page, for whoever has its link. */
export default function SharedPageView() {
  const { token = '' } = useParams()
  return (
    <SharedView<SharedPage>
      from="jotwell-shared-page"
      link={{ token }}
      noun="page"
      titleOf={(page) => page?.title ?? 'Shared page'}
    >
      {(page) => <ReadyPage page={page} token={token} />}
    </SharedView>
  )
}

/** Read like an article, on any device. */
function ReadyPage({ page, token }: { page: SharedPage; token: string }) {
  const signIcon = useCallback(
    ({ workspaceId, app, shortKey }: StoredIconRef) =>
      publicAssetBatcher.get(token, `${workspaceId}/${app}/${shortKey}`),
    [token],
  )
  const content = useMemo(() => normalizeToggles(page.document), [page])
  const views = useMemo(() => viewsOf(page), [page])
  const cover = page.coverUrl && coverBackground(page.coverUrl)
  return (
    <SignIconContext value={signIcon}>
      <main className="flow-root pb-24">
        {cover && <div style={{ background: cover }} className="h-36 sm:h-60" />}
        <article className="mx-auto max-w-2xl px-5">
          <header className="mb-8">
            {page.icon && (
              <PageIcon
                icon={page.icon}
                className={`relative size-16 ${cover ? '-mt-8' : 'mt-12 sm:mt-16'}`}
              />
            )}
            <h1
              dir="auto"
              className={`wrap-anywhere text-balance font-semibold text-3xl leading-tight tracking-tight sm:text-4xl ${page.icon || cover ? 'mt-5' : 'mt-12 sm:mt-16'}`}
            >
              {page.title}
            </h1>
            {page.description && (
              <p dir="auto" className="mt-3 text-pretty text-lg text-muted-foreground">
                {page.description}
              </p>
            )}
            <p className="mt-4 text-muted-foreground text-sm">
              Updated {writeDate(page.updatedAt)}
            </p>
          </header>
          <RichText content={content} views={views} className="article" />
        </article>
      </main>
    </SignIconContext>
  )
}
