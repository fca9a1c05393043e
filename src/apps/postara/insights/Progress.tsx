/*
 * Draws two cards from the calculations in productivity.ts. ProgressCard gets its stats ready made
 * and only lays out level, streak, goals and achievements. FocusCard gets raw counts per weekday
 * and hour, has focusWindows grade the parts of the day, and lets bestWindow pick the one for its
 * heading.
 */
import { Check } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Progress } from '#core/ui/Progress.tsx'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import { bestWindow, focusWindows, type productivityStats } from './productivity.ts'

/** What somebody has done in their mailbox: points for it, and what they can reach. */
export function ProgressCard({ stats }: { stats: ReturnType<typeof productivityStats> }) {
  const { t } = useMailLocale()
  // The bar covers the current level alone, while its text gives total points. With 150 points on
  // level 2, which runs from 100 to 300, the bar stands at 50 of 200 and the text gets 150 and
  // 300. The milestone is undefined for streaks under 3 days, and its line is then left out.
  const { level, totalXp, xpForCurrent, xpForNext, streakDays, milestone } = stats
  return (
    <Card className="grid content-start gap-4 p-4">
      <Progress
        label={<span className="font-medium">{t('productivity.level', { level })}</span>}
        value={totalXp - xpForCurrent}
        max={xpForNext - xpForCurrent}
        valueText={t('productivity.points', { points: totalXp, next: xpForNext })}
      />
      {milestone && (
        <p>
          <span aria-hidden>{milestone.emoji}</span> {t(`productivity.milestone.${milestone.id}`)}:{' '}
          {t('health.streak', { count: streakDays })}
        </p>
      )}
      <ul className="grid grid-cols-2 gap-x-4 gap-y-2">
        {stats.goals.map(({ id, progress, target }) => (
          <li key={id}>
            <span className="flex justify-between gap-2 text-xs">
              <span className="truncate">{t(`productivity.goal.${id}`)}</span>
              <span className="text-muted-foreground tabular-nums">
                {progress} / {target}
              </span>
            </span>
            <Bar fraction={progress / target} />
          </li>
        ))}
      </ul>
      <ul aria-label={t('productivity.achievements')} className="flex flex-wrap gap-1.5">
        {stats.achievements.map(({ id, progress, target, isUnlocked }) => (
          <li key={id}>
            <Badge tone={isUnlocked ? 'success' : 'outline'}>
              {isUnlocked && <Check aria-hidden className="size-3" />}
              {t(`productivity.achievement.${id}`)}
              {!isUnlocked && target > 1 && ` ${progress}/${target}`}
            </Badge>
          </li>
        ))}
      </ul>
    </Card>
  )
}

/** When little mail comes. */
export function FocusCard({ hours }: { hours: Parameters<typeof focusWindows>[0] }) {
  const { t } = useMailLocale()
  // A score is 100 less the window's share, in percent, of the mail per hour summed over all
  // windows. Five equally busy windows have a fifth each and so score 80, which is just enough for
  // the success color; from 50 on it is the warning color.
  const windows = focusWindows(hours)
  // On a tie the later window wins. With no mail at all every window scores 100, so the heading
  // names the evening, 17:00–20:00.
  const best = bestWindow(windows)
  return (
    <Card className="grid content-start gap-2 p-4">
      <h2 className="flex flex-wrap justify-between gap-2 font-medium">
        {t('focus.heading')}
        {best && (
          <span className="font-normal text-muted-foreground">
            {t(`focus.${best.id}`)} ({best.startHour}:00–{best.endHour}:00)
          </span>
        )}
      </h2>
      {windows.map(({ id, startHour, endHour, score }) => (
        <p key={id} className="grid grid-cols-[6rem_1fr_3.5rem] items-center gap-3">
          <span className="truncate">{t(`focus.${id}`)}</span>
          <Bar
            fraction={score / 100}
            color={`var(--${score >= 80 ? 'success' : score >= 50 ? 'warning' : 'destructive'})`}
          />
          <span className="text-end text-muted-foreground text-xs tabular-nums">
            {startHour}–{endHour}
          </span>
        </p>
      ))}
    </Card>
  )
}
