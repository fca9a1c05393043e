import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'

/** How the questions of an assessment did, or the hundred least answered rightly of all. They are counted minutes after results came in. */
export const useQuestionFigures = (workspaceId: string, assessmentId?: string) =>
  useQuery(
    tableQuery({
      key: ['examora-question-figures', workspaceId, assessmentId ?? null],
      tables: ['examora_results'],
      enabled: Boolean(workspaceId),
      read: async () => {
        let query = supabase
          .from('examora_question_figures')
          .select('*')
          .eq('workspace_id', workspaceId)
        if (assessmentId) query = query.eq('assessment_id', assessmentId)
        const found = await query
          .order('share', { nullsFirst: false })
          .limit(assessmentId ? 500 : 100)
        return dataOf(found) ?? []
      },
    }),
  )
