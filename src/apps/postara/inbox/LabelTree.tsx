/*
 * Lists the account's labels in the sidebar as a nested tree, and opens a label's threads on a
 * click. In demo mode it shows the sample collections with their counts instead, and a click there
 * only brings up a message that a mailbox is needed.
 */
import { Tag } from 'lucide-react'
import { NavItem } from '#core/frame/NavItem.tsx'
import { useFrame } from '#core/frame/useFrame.ts'
import { toast } from '#core/ui/toast.tsx'
import { useMailAccounts } from '../records/accounts.ts'
import { labels } from '../records/labels.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { collections } from './collections.ts'
import { buildLabelTree, type LabelTreeNode } from './labelTree.ts'

/** The mailbox's labels below its folders. */
export function LabelTree() {
  const { t } = useMailLocale()
  const { accountId, demoMode } = useMailAccounts()
  const { view, detail, open, sidebar } = useFrame()
  const { rows } = labels.useList(accountId)
  // Without labels the heading would stand alone, so nothing is drawn. Demo mode is let through
  // because its entries do not come from rows.
  if ((rows.length === 0 && !demoMode) || sidebar.mode === 'collapsed') return null
  // Calls itself for the children. Each list sits inside its parent's item, so the padding adds
  // up: 12 at depth 1, 24 at depth 2. The current label is found by the start of detail, because
  // the id of an open thread may follow the label's.
  const item = ({ label, displayName, depth, children }: LabelTreeNode) => (
    <li key={label.id} style={{ paddingInlineStart: depth > 0 ? 12 : 0 }}>
      <NavItem
        icon={Tag}
        isCurrent={view === 'label' && detail.startsWith(label.id)}
        onClick={() => void open(`label/${label.id}`)}
      >
        {displayName}
      </NavItem>
      {children.length > 0 && <ul>{children.map(item)}</ul>}
    </li>
  )
  return (
    <nav aria-label={t('labels.heading')} className="mt-3">
      <h2 className="px-2 pb-1 font-medium text-2xs text-muted-foreground uppercase tracking-wide">
        {t('labels.heading')}
      </h2>
      <ul>
        {demoMode
          ? collections.map(({ id, name, sampleCount }) => (
              <li key={id}>
                <NavItem
                  icon={Tag}
                  isCurrent={false}
                  badge={
                    <span className="text-muted-foreground text-xs tabular-nums">
                      {sampleCount}
                    </span>
                  }
                  onClick={() => toast.message(t('demo.needsMailbox'))}
                >
                  {t(name)}
                </NavItem>
              </li>
            ))
          : buildLabelTree(rows).map(item)}
      </ul>
    </nav>
  )
}
