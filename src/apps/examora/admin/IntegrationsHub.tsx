import { Bell, Briefcase, type LucideIcon, Mail, Users } from 'lucide-react'
import { Card } from '#core/ui/Card.tsx'
import WebhookSettings from '../integrations/WebhookSettings.tsx'

const own: { name: string; kind: string; description: string; icon: LucideIcon }[] = [
  {
    name: 'Crewden',
    kind: 'HRIS',
    description: 'Whoever is hired goes there with what is known of them',
    icon: Users,
  },
  {
    name: 'Applicants at Crewden',
    kind: 'ATS',
    description: 'Found by their addresses when somebody is hired',
    icon: Briefcase,
  },
  {
    name: 'Mail',
    kind: 'Messaging',
    description: 'Invitations go by the mail server of this system',
    icon: Mail,
  },
  {
    name: 'Notices',
    kind: 'Messaging',
    description: 'Results stand behind the bell of whoever invited',
    icon: Bell,
  },
]

/** What the assessments work with: the suite's own apps, and any other system by webhooks. */
export default function IntegrationsHub() {
  return (
    <>
      <div className="@container">
        <div className="grid @2xl:grid-cols-2 gap-3">
          {own.map(({ name, kind, description, icon: Mark }) => (
            <Card key={name} className="flex items-center gap-4">
              <Mark aria-hidden className="size-5 text-primary" />
              <span>
                <span className="font-medium">{name}</span>
                <span className="ml-2 text-muted-foreground text-xs">{kind}</span>
                <span className="block text-muted-foreground">{description}</span>
              </span>
            </Card>
          ))}
        </div>
      </div>
      <WebhookSettings />
    </>
  )
}
