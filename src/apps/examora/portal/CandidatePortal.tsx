/*
 * Shows the team the welcome page of a chosen assessment as a candidate would meet it. The chosen
 * id drives a query for the assessment and its paper, and both are merged with the workspace's
 * settings into the visit that the page expects. Until something is chosen, a notice stands in its
 * place.
 */
import { useState } from 'react'
import { Notice } from '#core/ui/Notice.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import { readObject, readText } from '#lib/read.ts'
import { useExamora } from '../parts/useExamora.ts'
import { usePicture } from '../parts/usePicture.ts'
import { Welcome } from '../quiz/Welcome.tsx'
import { useExamoraSettings } from '../settings/useExamoraSettings.ts'
import { AssessmentSelect } from './AssessmentSelect.tsx'
import { useExamoraTestTaking } from './useExamoraTestTaking.ts'

/**
 * Serves both for beginning and for asking, so that neither button of the preview does more than
 * show this message.
 */
const onlyShown = async () => {
  toast.info('This is a preview. Candidates begin here.')
}

/** What candidates see when they open their link. */
export default function CandidatePortal() {
  // The workspace's name is the last resort for the company: the assessment's own branding comes
  // first, then the settings. With both of those empty, the page shows the workspace's name.
  const { workspaceName } = useExamora()
  // These are defaults for the page. In the notes, the assessment's anti-cheat settings are spread
  // after them and win wherever both have the same key.
  const { settings } = useExamoraSettings()
  // The hook has to run on every render, so a hidden logo is passed as an empty path, which yields
  // no address.
  const logo = usePicture(settings.showLogo ? settings.logo : '')
  const [id, setId] = useState('')
  // The empty id of "nothing chosen" becomes undefined, which keeps the query from running.
  const query = useExamoraTestTaking(id || undefined)
  return (
    <div className="h-full overflow-y-auto">
      <Toolbar className="px-6 pt-4">
        <AssessmentSelect value={id} onValueChange={setId} />
        <p className="text-muted-foreground">The first page behind an invitation’s link.</p>
      </Toolbar>
      {id ? (
        <QueryView query={query}>
          {({ assessment, paper }) => (
            <Welcome
              isPreview
              onBegin={onlyShown}
              onAsk={onlyShown}
              visit={{
                state: 'ready',
                title: assessment.title,
                description: assessment.description,
                company:
                  readText(readObject(assessment.branding).companyName, '') ||
                  settings.companyName ||
                  workspaceName,
                color: readText(readObject(assessment.branding).color, settings.accentColor),
                logo,
                name: 'Ada',
                now: new Date().toISOString(),
                notes: {
                  ...(settings as unknown as Record<string, boolean>),
                  ...(readObject(assessment.anti_cheat_settings) as Record<string, boolean>),
                },
                request: null,
                granted: [],
                starts_at: assessment.scheduled_start,
                expires_at: assessment.scheduled_end,
                welcome: assessment.welcome_message || settings.customWelcome,
                minutes: paper.minutes,
                sections: paper.sections.map(({ title, questions }) => ({
                  title,
                  questions: questions.length,
                })),
              }}
            />
          )}
        </QueryView>
      ) : (
        <Notice className="m-6">Choose an assessment to see its first page.</Notice>
      )}
    </div>
  )
}
