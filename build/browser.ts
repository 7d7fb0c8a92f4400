import { execFileSync } from 'node:child_process'
import { accessSync, constants, existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const BROWSERS = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome', 'msedge']

/** The same browser without windows, whose buttons are pages too and take more time than ours. */
const WINDOWLESS = 'chromium-headless-shell'

/**
 * The browser for measurements and pictures: the one that BROWSER_PATH names, one on the PATH, or Debian’s own,
 * installed here and now when run as root.
 */
export async function findBrowser(): Promise<string> {
  const found = chosen() ?? onPath(BROWSERS) ?? installed('chromium')
  if (found) return found
  throw new Error('No browser found: install Chromium or Chrome, or set BROWSER_PATH to its program file.')
}

/** For scenarios, which open hundreds of pages: found in the same way, and any browser where there is none. */
export async function findWindowlessBrowser(): Promise<string> {
  return chosen() ?? onPath([WINDOWLESS]) ?? installed(WINDOWLESS) ?? findBrowser()
}

function chosen(): string | undefined {
  const { BROWSER_PATH: path } = process.env
  if (!path || existsSync(path)) return path || undefined
  throw new Error(`BROWSER_PATH names ${path}, which is not there.`)
}

function onPath(programs: string[]): string | undefined {
  const { PATH = '' } = process.env
  const folders = PATH.split(delimiter)
  return programs.flatMap((program) => folders.map((folder) => join(folder, program))).find(isProgram)
}

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK)
    return true
  } catch {
    return false
  }
}

/** Nothing where it cannot be installed; the system's own words say why. */
function installed(program: string): string | undefined {
  if (process.getuid?.() !== 0 || !onPath(['apt-get'])) return undefined
  const packages = hasChineseFont() ? [program] : [program, 'fonts-noto-cjk']
  console.error(`Installing ${packages.join(' and ')}`)
  const apt = (...args: string[]) =>
    execFileSync('apt-get', ['-qq', ...args], {
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
      stdio: ['ignore', 'ignore', 'inherit'],
    })
  try {
    apt('update')
    apt('install', '--yes', '--no-install-recommends', ...packages)
  } catch {
    return undefined
  }
  return onPath([program])
}

function hasChineseFont(): boolean {
  try {
    return execFileSync('fc-list', [':lang=zh'], { encoding: 'utf8' }).trim() !== ''
  } catch {
    return false
  }
}
