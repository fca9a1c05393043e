import { useQuery } from '@tanstack/react-query'
import {
  BookOpen,
  Clock,
  Eye,
  FileSignature,
  History,
  MessageSquare,
  Pilcrow,
  Type,
  Variable,
} from 'lucide-react'
import { writeFigure } from '#core/ui/notation.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { useOpenDocument } from '../../frame/openDocument.ts'
import { versionList } from '../../records/versions.ts'
import { analyzeDocumentText } from '../../text/analyzeDocumentText.ts'
import { useTextStats } from '../../text/useTextStats.ts'
import { useDocumentComments } from '../comments/useDocumentComments.ts'
import { usedVariables } from '../conditions/usedVariables.ts'
import { shareLinks } from '../share/shareLinks.ts'
import { requestList } from '../signing/recipients.ts'
import { PanelStatTile } from './PanelStatTile.tsx'

const share = (part: number, whole: number) => `${part} of ${whole}`

/** How long the document is, how it reads, and how far people are with it. */
export default function AnalyticsPanel() {
  const { document, editor, content, values } = useOpenDocument()
  const stats = useTextStats(editor)
  const text = stats.content ?? content()
  const { sentenceCount, fleschScore, readabilityLevel } = analyzeDocumentText(text)
  const { comments } = useDocumentComments(document.id)
  const { data: versions = [] } = useQuery(versionList(document.id))
  const { data: requests = [] } = useQuery(requestList(document.id))
  const { data: links = [] } = useQuery(shareLinks(document.id))
  const variables = usedVariables(text)
  const filled = variables.filter((name) => String(values[name] ?? '').trim())
  const signed = requests.filter(({ status }) => ['signed', 'completed'].includes(status))
  const views = links.reduce((sum, link) => sum + link.view_count, 0)
  const lastView = links
    .flatMap(({ last_viewed_at }) => last_viewed_at ?? [])
    .sort()
    .at(-1)
  return (
    <div className="flex flex-col gap-4">
      <section aria-label="Text" className="grid grid-cols-2 gap-2">
        <PanelStatTile
          icon={Type}
          label="Words"
          value={writeFigure(stats.wordCount)}
          color="text-chart-1"
        />
        <PanelStatTile
          icon={Clock}
          label="Reading time"
          value={stats.readingTime}
          color="text-chart-2"
        />
        <PanelStatTile
          icon={Pilcrow}
          label="Sentences"
          value={sentenceCount}
          color="text-chart-3"
        />
        <PanelStatTile
          icon={BookOpen}
          label="Readability"
          value={stats.wordCount > 0 ? fleschScore : '–'}
          color="text-chart-5"
        />
      </section>
      {stats.wordCount > 0 && (
        <p className="-mt-2 text-muted-foreground text-xs">
          {readabilityLevel} to read, on a scale from 0 to 100.
        </p>
      )}
      <section aria-label="Progress" className="grid grid-cols-2 gap-2">
        <PanelStatTile
          icon={Variable}
          label="Variables"
          value={share(filled.length, variables.length)}
          color="text-chart-7"
        />
        <PanelStatTile
          icon={MessageSquare}
          label="To discuss"
          value={comments.filter(({ isResolved }) => !isResolved).length}
          color="text-chart-3"
        />
        <PanelStatTile
          icon={FileSignature}
          label="Signed"
          value={share(signed.length, requests.length)}
          color="text-chart-2"
        />
        <PanelStatTile icon={History} label="Versions" value={versions.length} />
        <PanelStatTile icon={Eye} label="Views by link" value={views} color="text-chart-4" />
      </section>
      {lastView && (
        <p className="-mt-2 text-muted-foreground text-xs">
          Last opened by link {timeAgo(lastView, new Date())}.
        </p>
      )}
    </div>
  )
}
