import { readFile } from 'node:fs/promises'
import { expect, it } from 'vitest'
import { openSuite } from '../ground/journey.ts'
