import { ArrowLeft } from 'lucide-react'
import type { ReactNode } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { Button } from '#core/ui/Button.tsx'
import { AccountArea } from '../account/AccountArea.tsx'
import { isLearningPath } from '../navigation/learningPath.ts'
import { useOpenPlace } from '../navigation/useViewAddress.ts'
import { readViewFromAddress } from '../navigation/viewAddress.ts'
import { ShellFrame } from './ShellFrame.tsx'

/** The frame before there is a company: what is shown instead, and the user's own account. */
export function StartShell(props: { isPassing: boolean; children: ReactNode }) {
  const { isPassing, children } = props
  const { hash, pathname } = useLocation()
  const address = readViewFromAddress(hash)
  const open = useOpenPlace()
  const navigate = useNavigate()
  const back = (
    <Button variant="ghost" size="sm" onClick={() => navigate('/sharewick')}>
      <ArrowLeft aria-hidden /> Back
    </Button>
  )
  if (address?.view !== 'account') {
    return (
      <ShellFrame title={isLearningPath(pathname) && back} isPassing={isPassing}>
        <main className="flex min-w-0 flex-1 flex-col overflow-y-auto">{children}</main>
      </ShellFrame>
    )
  }
  return (
    <ShellFrame title={back}>
      <main className="min-w-0 flex-1">
        <AccountArea
          panel={address.panel}
          onPanelChange={(panel) => open(`account/${panel}`)}
          companies={[]}
          onNavigateTab={(path) => open(path)}
        />
      </main>
    </ShellFrame>
  )
}
