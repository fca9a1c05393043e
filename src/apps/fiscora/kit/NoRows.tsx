import type { ComponentProps } from 'react'
import { EmptyState } from '#core/ui/EmptyState.tsx'

interface NoRowsProps extends Omit<ComponentProps<typeof EmptyState>, 'title'> {
  /** "payment runs". */
  name: string
  /** There are some, and a search or a filter hides them all. */
  isFiltered?: boolean
  onShowAll?: () => unknown
}

/** In the place of a list: what will be here and how it begins, or that nothing is like what is sought. */
export const NoRows = ({ name, isFiltered, onShowAll, icon, ...beginning }: NoRowsProps) =>
  isFiltered ? (
    <EmptyState
      icon={icon}
      title={`No ${name} like these`}
      {...(onShowAll && { actionLabel: 'Show all', onAction: onShowAll })}
    />
  ) : (
    <EmptyState icon={icon} title={`No ${name} yet`} {...beginning} />
  )
