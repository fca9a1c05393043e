/*
 * Gives back a function that turns a message into readable text. Where the message carries its
 * written text, that is returned unchanged; otherwise the placeholders are filled from the names,
 * invitation, assessment, tests and settings at hand. These facts arrive by and by, so a text may
 * show ellipses at first, and the function is renewed when they come so that its users draw again.
 */
import { useQuery } from '@tanstack/react-query'
import { useCallback } from 'react'
import { supabase } from '#core/data/client.ts'
import { inParts } from '#core/data/inParts.ts'
import { tableQuery } from '#core/data/queries.ts'
import { longDay } from '#lib/assessments/longDay.ts'
import { fillIn } from '#lib/fillIn.ts'
import { sum } from '#lib/number.ts'
import { readObject, readText } from '#lib/read.ts'
import { useExamora } from '../parts/useExamora.ts'
import { partsOf } from '../records/assessments.ts'
import type { HubMessage } from '../records/messages.ts'
import { useExamoraTests } from '../records/tests.ts'
import { useExamoraSettings } from '../settings/useExamoraSettings.ts'

/**
 * The ids are part of the key, so another set of letters is another query. They are read in parts,
 * which keeps each request's list of ids short, and without ids nothing is asked.
 */
const invitationsOf = (ids: readonly string[]) =>
  tableQuery({
    key: ['examora-letter-facts', ids],
    tables: ['examora_invitations', 'examora_assessments'],
    enabled: ids.length > 0,
    read: () =>
      inParts(ids, (part) =>
        supabase
          .from('examora_invitations')
          .select(
            'id, candidate_email, assessment_title, expires_at, examora_assessments(branding, time_limit, tests, scheduled_end)',
          )
          .in('id', part),
      ),
  })

/**
 * Writes a letter's subject or text as its reader gets it, or got it, whatever has changed since. The link alone is left
 * out: whoever has it answers in their name.
 */
export function useFilledLetters(
  letters: readonly HubMessage[],
  names: ReadonlyMap<string, string>,
) {
  const { workspaceId, workspaceName } = useExamora()
  const { tests } = useExamoraTests(workspaceId)
  const { settings } = useExamoraSettings()
  const company = settings.companyName || workspaceName
  // Drops missing ids and duplicates, then sorts, so the same invitations give the same query key
  // in whatever order the letters stand. For example b, null, a, b becomes a, b.
  const ids = [...new Set(letters.flatMap(({ invitation_id }) => invitation_id ?? []))].sort()
  const { data } = useQuery(invitationsOf(ids))
  return useCallback(
    (letter: HubMessage, part: 'subject' | 'body') => {
      const { candidate_id, invitation_id } = letter
      // Checked by type and not by truth, so a part that was written empty is also returned as it
      // was.
      const sent = readObject(letter.written)[part]
      if (typeof sent === 'string') return sent
      // Undefined while the query runs and for a letter without an invitation. The fields below
      // must do without it.
      const found = data?.find(({ id }) => id === invitation_id)
      // Tests of 20 and 25 minutes and one without a duration give 45. Without an assessment no
      // test counts, and the sum of 0 is shown as an ellipsis.
      const assessment = found?.examora_assessments
      // Without a limit of its own an assessment takes as long as its tests.
      const minutes =
        assessment?.time_limit ??
        sum(
          tests
            .filter(
              ({ id }) => assessment && partsOf(assessment).some((each) => each.test_id === id),
            )
            .map(({ duration_minutes }) => duration_minutes ?? 0),
        )
      // The earlier of the two ends counts: an invitation that expires on the 10th for an
      // assessment that closes on the 8th gives the 8th. With neither, the text says “it ends”.
      const [deadline] = [found?.expires_at, assessment?.scheduled_end]
        .flatMap((moment) => moment ?? [])
        .sort((a, b) => Date.parse(a) - Date.parse(b))
      // The assessment's own company name comes before the one from the settings, and the
      // workspace's name is last. An ellipsis for the assessment's name means that its invitation
      // is not at hand, while a letter without any invitation speaks of “Skills”.
      const fields = {
        candidate_name: names.get(candidate_id) ?? '…',
        candidate_email: found?.candidate_email ?? '…',
        assessment_name: found?.assessment_title || (invitation_id ? '…' : 'Skills'),
        company_name: readText(readObject(assessment?.branding).companyName, '') || company,
        duration: minutes || '…',
        deadline: deadline ? longDay(deadline) : 'it ends',
        assessment_link: '[their own link]',
      }
      return fillIn(letter[part], fields, String)
    },
    [data, names, company, tests],
  )
}
