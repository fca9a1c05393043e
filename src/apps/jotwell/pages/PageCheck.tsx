import { X } from 'lucide-react'
import { Suspense } from 'react'
import { IconButton } from '#core/ui/IconButton.tsx'
import { lazyView } from '#core/ui/lazyView.ts'
import type { WritingCheckProps } from '#core/writing/WritingCheck.tsx'

const WritingCheck = lazyView<WritingCheckProps>(() => import('#core/writing/WritingCheck.tsx'))

interface PageCheckProps extends WritingCheckProps {
  onClose: () => void
}

/** What there is to mend on a page, beside its text. */
export const PageCheck = ({ editor, onClose }: PageCheckProps) => (
  <aside
    aria-label="Writing check"
    className="sticky top-11 flex h-[calc(100dvh-5.5rem)] w-80 shrink-0 flex-col border-l bg-background max-md:fixed max-md:inset-x-0 max-md:top-auto max-md:bottom-0 max-md:z-20 max-md:h-1/2 max-md:w-auto max-md:border-t max-lg:w-72"
  >
    <header className="flex h-10 shrink-0 items-center border-b pr-1.5 pl-3">
      <h2 className="flex-1 font-medium">Writing check</h2>
      <IconButton icon={X} size="icon-sm" label="Close writing check" onClick={onClose} />
    </header>
    <div className="min-h-0 flex-1 overflow-y-auto p-3">
      <Suspense fallback={null}>
        <WritingCheck editor={editor} />
      </Suspense>
    </div>
  </aside>
)
