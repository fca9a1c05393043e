/*
 * Turns lists of deals into money forecasts and rates how far such forecasts hold. Open deals are
 * sorted into the months they are due or the stages they sit in, while won ones show what past
 * months brought. Functions that look at months take a clock and fall back to localClock. Rows
 * from the comparison of past months fit into the confidence score as its accuracy; win rate,
 * history and horizon come from the caller.
 */
import { type Month, monthsAround } from '../zone.ts'
import { type Deal, halfUp, percentOf, type Stage, sumOf } from './deal.ts'
import {
  type Clock,
  closedIn,
  dayDifference,
  expectedIn,
  isClosed,
  isOpen,
  isWon,
  localClock,
  meanOf,
  timesOf,
  weightedOf,
  weightedSum,
} from './figures.ts'
import { type RadarEntry, radarOf } from './stageFigures.ts'

export interface Scenarios {
  best: number
  expected: number
  conservative: number
}

/** What open deals bring: if all close, by their probability, and from the likely ones alone. */
export const scenariosOf = (open: readonly Deal[]): Scenarios => ({
  best: sumOf(open),
  expected: weightedSum(open),
  conservative: weightedSum(open.filter(({ probability }) => probability >= 70)),
})

export interface MonthProjection extends Scenarios {
  key: string
  deals: number
}

/** This month and the five after it, by the day on which deals should close. */
export function projectMonths(
  deals: readonly Deal[],
  { now, zone }: Clock = localClock(),
): MonthProjection[] {
  const open = deals.filter(isOpen)
  return monthsAround(zone, now, 0, 5).map((month) => {
    // A month with nothing due keeps its entry, with a count of 0.
    const due = expectedIn(open, month)
    return { key: month.key, deals: due.length, ...scenariosOf(due) }
  })
}

export interface AccuracyMonth {
  key: string
  /** As it looked when the month began; nothing where nobody looked then. */
  forecast: number | undefined
  actual: number
  /** In percent. */
  variance: number | undefined
}

/** What the last six finished months were to bring, and what they brought. */
export function compareForecasts(
  deals: readonly Deal[],
  forecasts: ReadonlyMap<string, number>,
  { now, zone }: Clock = localClock(),
): AccuracyMonth[] {
  const won = deals.filter(isWon)
  // Six months back plus the running one; the last is cut off, since its deals may still be
  // closing.
  const finished = monthsAround(zone, now, 6).slice(0, -1)
  return finished.map((month: Month) => {
    const actual = sumOf(closedIn(won, month))
    const forecast = forecasts.get(month.key)
    // A forecast that is missing or 0 gives no variance, as nothing can be divided by it. Forecast
    // 200 and actual 150 make -25, so below zero means that less came in.
    const variance = forecast ? halfUp(((actual - forecast) / forecast) * 100) : undefined
    return { key: month.key, forecast, actual, variance }
  })
}

interface ConfidenceInput {
  open: readonly Deal[]
  wonHistory: readonly Deal[]
  historyMonths: number
  horizonMonths: number
  expectedTotal: number
  /** From 0 to 1. */
  winRate: number
  accuracy: readonly Pick<AccuracyMonth, 'forecast' | 'variance'>[]
}

export interface ForecastConfidence {
  totalPipelineValue: number
  avgProbability: number
  monthlyTarget: number
  pipelineCoverage: number
  avgCycleDays: number
  forecastAccuracy: number
  maxStageConcentration: number
  confidenceScore: number
  radarData: RadarEntry[]
}

/** How far a forecast can be trusted, from 0 to 100. */
export function computeForecastConfidence(input: ConfidenceInput): ForecastConfidence {
  const { open, wonHistory, winRate, accuracy } = input
  const horizon = Math.max(1, input.horizonMonths)
  const totalPipelineValue = sumOf(open)
  const avgProbability = meanOf(open, ({ probability }) => probability)
  // The average month of past wins or, without any, the expected total spread over the horizon.
  // Both divisors are at least 1, so 0 months cannot divide by zero.
  const monthlyTarget = wonHistory.length
    ? sumOf(wonHistory) / Math.max(1, input.historyMonths)
    : input.expectedTotal / horizon
  // Wins of 120,000 in 6 months make a target of 20,000; over a horizon of 3 months, 180,000 in
  // open deals cover it 3 times.
  const pipelineCoverage = monthlyTarget > 0 ? totalPipelineValue / (monthlyTarget * horizon) : 0
  const dated = wonHistory.filter(({ closedAt }) => closedAt)
  const avgCycleDays = dated.length
    ? meanOf(dated, (deal) => dayDifference(timesOf(deal).closed ?? 0, timesOf(deal).created))
    : 30
  // Months with no forecast, or one of 0, say nothing about accuracy and drop out. With none left,
  // the accuracy is set to 50.
  const told = accuracy.filter(({ forecast = 0 }) => forecast > 0)
  const good = told.filter(({ variance = 0 }) => variance >= -20 && variance <= 20)
  const forecastAccuracy = told.length ? (good.length / told.length) * 100 : 50
  const byStage = [...Map.groupBy(open, ({ stageId }) => stageId).values()].map((held) =>
    sumOf(held),
  )
  const maxStageConcentration = totalPipelineValue
    ? (Math.max(0, ...byStage) / totalPipelineValue) * 100
    : 0
  // The weights add up to 100, and coverage earns nothing more beyond 3. Win rate 0.4, probability
  // 50, coverage 1.2 and accuracy 80 give 12 + 10 + 10 + 20 = 52.
  const confidenceScore = Math.min(
    100,
    halfUp(
      winRate * 30 +
        Math.min(avgProbability, 100) * 0.2 +
        (Math.min(pipelineCoverage, 3) / 3) * 25 +
        forecastAccuracy * 0.25,
    ),
  )
  return {
    totalPipelineValue,
    avgProbability,
    monthlyTarget,
    pipelineCoverage,
    avgCycleDays,
    forecastAccuracy,
    maxStageConcentration,
    confidenceScore,
    radarData: radarOf({
      'Win Rate': halfUp(winRate * 100),
      Coverage: Math.min(100, halfUp(pipelineCoverage * 33)),
      Accuracy: halfUp(forecastAccuracy),
      Velocity: Math.min(100, halfUp(Math.max(0, 100 - avgCycleDays))),
      Volume: Math.min(100, open.length * 10),
      Diversity: halfUp(100 - maxStageConcentration),
    }),
  }
}

export interface ForecastStage {
  id: string
  name: string
  color: string
  dealCount: number
  avgProb: number
  totalValue: number
  weightedValue: number
}

/** Stages by the value that is open in them, the largest first. */
export function forecastByStage(deals: readonly Deal[], stages: readonly Stage[]): ForecastStage[] {
  // Deals whose stage is not in the given list appear nowhere in the result.
  const held = Map.groupBy(deals.filter(isOpen), ({ stageId }) => stageId)
  return stages
    .map(({ id, name, color }) => {
      const here = held.get(id) ?? []
      return {
        id,
        name,
        color,
        dealCount: here.length,
        avgProb: halfUp(meanOf(here, ({ probability }) => probability)),
        totalValue: sumOf(here),
        weightedValue: here.reduce((sum, deal) => sum + weightedOf(deal), 0),
      }
    })
    .filter(({ dealCount }) => dealCount > 0)
    .sort((a, b) => b.totalValue - a.totalValue)
}

export const winRateOf = (deals: readonly Deal[]): number =>
  percentOf(deals.filter(isWon).length, deals.filter(isClosed).length)
