import { ChartPie, FileText, Percent, ShieldCheck } from 'lucide-react'
import { Bar } from '#core/ui/Bar.tsx'
import { cn } from '#core/ui/cn.ts'
import { ProductMark } from '#core/ui/ProductMark.tsx'
import { StatCard } from '#core/ui/StatCard.tsx'

const steps = ['Cap table', 'Options', 'Documents', 'Investors']
const waterfall = [
  { name: 'Founders', width: '54%' },
  { name: 'Investors', width: '31%' },
  { name: 'ESOP', width: '18%' },
]

interface EquityLoadingScreenProps {
  message?: string
  /** Fits a region of a screen instead of the whole window. */
  embedded?: boolean
}

/** What is coming, while it takes a moment. What is ready quickly never shows it. */
export function EquityLoadingScreen({
  message = 'Preparing your equity workspace',
  embedded = false,
}: EquityLoadingScreenProps) {
  return (
    <div
      className={cn(
        'grid animate-appear-late bg-card [animation-delay:400ms] lg:grid-cols-[minmax(26rem,2fr)_3fr]',
        embedded ? 'h-full min-h-0 flex-1' : 'h-dvh',
      )}
    >
      <div
        role="status"
        aria-label="Sharewick loading"
        className="m-auto w-full max-w-88 px-6 lg:px-0"
      >
        <span
          role="img"
          aria-label="Sharewick"
          className="grid size-16 place-items-center rounded-full border"
        >
          <ProductMark className="size-8" />
        </span>
        <p className="mt-6 text-muted-foreground text-xs">Sharewick Desktop</p>
        <h1 className="mt-1 font-semibold text-xl tracking-tight">{message}</h1>
        <p className="mt-2 text-muted-foreground">
          Secure cap table, option, document, and investor workflows are loading into a focused
          desktop surface.
        </p>
        <div aria-hidden className="mt-6">
          <Bar fraction={null} />
          <div className="mt-2.5 flex justify-between text-muted-foreground text-xs">
            {steps.map((step) => (
              <span key={step}>{step}</span>
            ))}
          </div>
        </div>
      </div>
      <div
        aria-hidden
        className="hidden items-center justify-center overflow-hidden border-l bg-background lg:flex"
      >
        <Preview />
      </div>
    </div>
  )
}

/** A drawing of the workspace; its figures are nobody's. */
function Preview() {
  return (
    <div className="flex w-[min(30rem,84%)] select-none flex-col gap-3 opacity-80">
      <div className="flex items-center justify-between border-b pb-3">
        <span className="font-medium">Series Seed Close</span>
        <span className="text-muted-foreground text-xs">Board-ready model</span>
      </div>
      <div className="grid grid-cols-3 gap-3">
        <StatCard icon={ChartPie} label="Issued" value="5.99M" />
        <StatCard icon={Percent} label="Dilution" value="14.8%" />
        <StatCard icon={ShieldCheck} label="409A" value="Valid" />
      </div>
      <div className="flex flex-col gap-3 rounded-lg border bg-card p-4">
        {waterfall.map(({ name, width }) => (
          <div key={name} className="grid grid-cols-[5rem_1fr] items-center text-xs">
            <span className="text-muted-foreground">{name}</span>
            <span className="h-2 rounded-full bg-primary/60" style={{ width }} />
          </div>
        ))}
      </div>
      <div className="flex items-center gap-3 rounded-lg border bg-card p-4">
        <FileText className="size-5 shrink-0 text-primary" />
        <div className="min-w-0">
          <p className="font-medium">Extracting equity records</p>
          <p className="truncate text-muted-foreground text-xs">
            Term sheets, grants, SAFEs, and board approvals
          </p>
        </div>
      </div>
    </div>
  )
}
