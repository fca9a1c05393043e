/*
 * Shows one article as a card that opens with a click, with a menu of actions for whoever may
 * edit. It keeps no state and writes nothing: the actions are callbacks, and the card looks
 * different once it is given a changed article. The labels and icons for visibility are shared
 * with the article editor, which builds its choices from them.
 */
import {
  Ellipsis,
  Eye,
  Globe,
  Lock,
  type LucideIcon,
  Pencil,
  Send,
  ThumbsUp,
  Trash2,
  Undo2,
} from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { writeDate } from '#core/ui/dayText.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import type { Article } from '../records/knowledge.ts'

/**
 * The keys are the values stored as an article's visibility, so renaming one here would leave
 * articles saved under the old key without a match.
 */
export const visibilities: Record<string, { label: string; icon: LucideIcon }> = {
  public: { label: 'For everybody', icon: Globe },
  internal: { label: 'For colleagues only', icon: Lock },
}

interface ArticleCardProps {
  article: Article
  /**
   * Governs the menu only; the card can be opened either way.
   */
  canEdit: boolean
  onOpen: () => void
  /**
   * Returns unknown, like the two below, so that an async handler fits too; the card makes no use
   * of the result.
   */
  onPublish: () => unknown
  onUnpublish: () => unknown
  onDelete: () => unknown
}

/** An article among the others. */
export function ArticleCard({
  article,
  canEdit,
  onOpen,
  onPublish,
  onUnpublish,
  onDelete,
}: ArticleCardProps) {
  // The button that opens the article is stretched over the whole card. The visibility icon and
  // the menu come after it and are positioned as well, which puts them on top; without their
  // relative class, pointing at them would reach the button instead. In the menu, Publish is
  // offered for the status draft alone, and any other status gets Unpublish. Of the tags, the
  // first four are shown.
  const { title, excerpt, status, visibility, tags, category, view_count, helpful_count } = article
  // A visibility without an entry above is shown with the label and icon of public, so the card
  // still renders.
  const seen = visibilities[visibility] ?? visibilities.public!
  return (
    <Card interactive className="group relative flex h-full flex-col gap-2">
      <button
        type="button"
        aria-label={`Open ${title}`}
        onClick={onOpen}
        className="absolute inset-0 rounded-lg"
      />
      <div className="flex h-6 items-center gap-2">
        <Badge tone={status === 'published' ? 'success' : 'neutral'} className="capitalize">
          {status}
        </Badge>
        <Tooltip content={seen.label}>
          <span className="relative">
            <seen.icon aria-label={seen.label} className="size-4 text-muted-foreground" />
          </span>
        </Tooltip>
        {canEdit && (
          <span className="relative ml-auto not-group-hover:out-of-sight">
            <DropdownMenu
              align="end"
              trigger={
                <IconButton
                  icon={Ellipsis}
                  label={`Actions for ${title}`}
                  variant="ghost"
                  size="icon-sm"
                />
              }
            >
              <MenuItem icon={Pencil} onClick={onOpen}>
                Edit
              </MenuItem>
              {status === 'draft' ? (
                <MenuItem icon={Send} onClick={onPublish}>
                  Publish
                </MenuItem>
              ) : (
                <MenuItem icon={Undo2} onClick={onUnpublish}>
                  Unpublish
                </MenuItem>
              )}
              <MenuSeparator />
              <MenuItem icon={Trash2} destructive onClick={onDelete}>
                Delete
              </MenuItem>
            </DropdownMenu>
          </span>
        )}
      </div>
      <p dir="auto" className="wrap-anywhere line-clamp-2 font-medium">
        {title}
      </p>
      {excerpt && (
        <p dir="auto" className="wrap-anywhere line-clamp-2 text-muted-foreground">
          {excerpt}
        </p>
      )}
      {tags.length > 0 && (
        <div className="flex flex-wrap gap-1">
          {tags.slice(0, 4).map((tag) => (
            <Badge key={tag} tone="outline">
              {tag}
            </Badge>
          ))}
        </div>
      )}
      <p className="mt-auto flex items-center gap-3 pt-1 text-muted-foreground text-xs tabular-nums">
        {category && <span className="min-w-0 truncate">{category.name}</span>}
        <span title="Read so often" className="flex items-center gap-1">
          <Eye aria-label="Read" className="size-3.5" />
          {view_count}
        </span>
        <span title="Found helpful so often" className="flex items-center gap-1">
          <ThumbsUp aria-label="Helpful" className="size-3.5" />
          {helpful_count}
        </span>
        <span className="ml-auto">{writeDate(article.updated_at)}</span>
      </p>
    </Card>
  )
}
