import { ArrowLeft, Eye } from 'lucide-react'
import { Link, useLocation } from 'react-router'
import { AppBrandMark } from '#core/apps/AppBrandMark.tsx'
import { DesktopWindowBar } from '#core/desktop/DesktopWindowBar.tsx'
import { windowButtons } from '#core/desktop/desktopBridge.ts'
import { useAppLauncher } from '#core/launcher/AppLauncherProvider.tsx'
import { Button, buttonClass } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { PageHeader } from '#core/ui/Page.tsx'
import { ChooselContent } from './ChooselContent.tsx'
import { categories } from './categories.tsx'

/** The launcher's settings, one category at a time; the address names the category. */
export default function ChooselApp() {
  const { pathname } = useLocation()
  const { openLauncher } = useAppLauncher()
  const shown = categories.find(({ id }) => pathname === `/choosel/${id}`) ?? categories[0]!
  return (
    <div className={cn('flex h-dvh', windowButtons() && 'pt-11')}>
      <DesktopWindowBar />
      <nav aria-label="Settings" className="flex w-52 shrink-0 flex-col gap-0.5 border-r p-3">
        <Link
          to="/"
          className={cn(buttonClass('ghost', 'sm'), 'mb-3 self-start text-muted-foreground')}
        >
          <ArrowLeft aria-hidden /> All apps
        </Link>
        <div className="mb-3 px-2">
          <AppBrandMark appId="choosel" />
        </div>
        {categories.map(({ id, label, icon: Icon }) => (
          <Link
            key={id}
            to={`/choosel/${id}`}
            aria-current={id === shown.id ? 'page' : undefined}
            className={cn(
              'flex h-8 shrink-0 items-center gap-2 rounded-md px-2 text-muted-foreground hover:bg-accent',
              id === shown.id && 'bg-accent font-medium text-foreground',
            )}
          >
            <Icon size={16} />
            {label}
          </Link>
        ))}
      </nav>
      <main className="min-w-0 flex-1 overflow-y-auto">
        <div className="mx-auto flex max-w-3xl flex-col gap-4 px-8 py-6">
          <PageHeader
            title={shown.label}
            actions={
              <Button variant="outline" onClick={openLauncher}>
                <Eye aria-hidden /> Show the launcher
              </Button>
            }
          />
          <ChooselContent category={shown.id} />
        </div>
      </main>
    </div>
  )
}
