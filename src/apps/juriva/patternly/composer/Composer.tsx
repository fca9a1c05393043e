/*
 * Fetches one template and then its text, and decides whether the user gets the editor or the
 * reading view. The outer query view deals with the template and the inner one with its text, so
 * both are loaded before either screen is mounted. A template that comes back empty leads to a
 * "not here" screen with a way back.
 */
import { useQuery } from '@tanstack/react-query'
import { ChevronLeft, FileQuestionMark } from 'lucide-react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { usePatternly } from '../parts/usePatternly.ts'
import { templateDetail, templateText } from '../records/templates.ts'
import { Reading } from './Reading.tsx'
import { Writing } from './Writing.tsx'

interface ComposerProps {
  /**
   * Any string may come in: Writing looks it up among the panel keys and falls back where none
   * fits. The reading view doesn't get it.
   */
  id: string
  /** The panel that the address asks for, such as "review". */
  panel: string
  onBack: () => void
  onOpen: (templateId: string) => void
}

/** One template: to write for those who may, to read for everybody else. */
export function Composer({ id, panel, onBack, onOpen }: ComposerProps) {
  // All three decide on the editor: the right to edit, a known user, and a template of this very
  // workspace. An editor who opens a template from elsewhere therefore gets the reading view.
  const { workspaceId, userId, canEdit } = usePatternly()
  useLiveRows(['patternly_templates'], 'workspace_id', workspaceId)
  const template = useQuery(templateDetail(id))
  // Waits for the template, so one that isn't found asks for no text. The editor below is keyed by
  // the id, so going to another template starts it anew instead of carrying over the state of the
  // last one.
  const text = useQuery({ ...templateText(id), enabled: Boolean(template.data) })
  const loading = <ListSkeleton items={8} showAvatar={false} className="p-6" />
  return (
    <QueryView query={template} failure="The template could not be loaded." loading={loading}>
      {(found) =>
        found ? (
          <QueryView query={text} failure="The template could not be loaded." loading={loading}>
            {(stored) =>
              canEdit && userId && found.workspace_id === workspaceId ? (
                <Writing
                  key={id}
                  template={found}
                  stored={stored}
                  userId={userId}
                  panel={panel}
                  onBack={onBack}
                  onOpen={onOpen}
                />
              ) : (
                <Reading template={found} stored={stored} onBack={onBack} onOpen={onOpen} />
              )
            }
          </QueryView>
        ) : (
          <div className="flex h-full flex-col p-4">
            <IconButton icon={ChevronLeft} label="Back" onClick={onBack} />
            <EmptyState
              icon={FileQuestionMark}
              title="This template isn’t here"
              description="It may have been deleted, or you can’t see it."
              className="m-auto"
            />
          </div>
        )
      }
    </QueryView>
  )
}
