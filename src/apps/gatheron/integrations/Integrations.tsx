/*
 * Shows three fixed cards for what recordings work with: the calendar, the AI model and speech
 * recognition. The AI card alone depends on live state; the calendar card leads into another app,
 * and the last one is text only.
 */
import { AudioLines, CalendarDays, type LucideIcon, Sparkles } from 'lucide-react'
import { useNavigate } from 'react-router'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'

/** What recordings work together with. */
export default function Integrations() {
  // The calendar has a route outside this app, so its button uses the router and not the frame.
  const navigate = useNavigate()
  // Chooses both the tone and the words of the badge, so the state is not told by colour alone.
  const isReady = useAiReady()
  return (
    <div className="grid max-w-4xl gap-3 @2xl/view:grid-cols-2">
      <Place
        icon={CalendarDays}
        title="Daymark"
        text="Meetings that are planned there stand here, and a recording can belong to one."
      >
        <Button variant="outline" size="sm" onClick={() => navigate('/daymark/schedule')}>
          Open the calendar
        </Button>
      </Place>
      <Place icon={Sparkles} title="AI model" text="Sums meetings up and finds who promised what.">
        <StatusBadge tone={isReady ? 'success' : 'neutral'}>
          {isReady ? 'Set up' : 'Not set up'}
        </StatusBadge>
      </Place>
      <Place
        icon={AudioLines}
        title="Speech recognition"
        text="Writes down what is said. An administrator chooses the service under AI models in the console; one of your own will do."
      />
    </div>
  )
}

interface PlaceProps {
  icon: LucideIcon
  title: string
  text: string
  /**
   * Without children the card leaves out its bottom strip, as the one for speech recognition does.
   */
  children?: React.ReactNode
}

/**
 * The auto margin pushes the children to the bottom, so that buttons and badges of neighbouring
 * cards line up even when their texts differ in length.
 */
const Place = ({ icon: Icon, title, text, children }: PlaceProps) => (
  <Card className="flex flex-col gap-2">
    <p className="flex items-center gap-2 font-medium">
      <Icon aria-hidden className="size-4 text-muted-foreground" /> {title}
    </p>
    <p className="text-muted-foreground">{text}</p>
    {children && <div className="mt-auto pt-1">{children}</div>}
  </Card>
)
