import { execFileSync } from 'node:child_process'
import { accessSync, constants, existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome', 'msedge']

/**
 * The browser for scenarios and measurements: the one that BROWSER_PATH names, one on the PATH, or
 * Debian's own, installed here and now when run as root.
 */
export async function findBrowser(): Promise<string> {
  const { BROWSER_PATH: chosen } = process.env
  if (chosen) {
    if (existsSync(chosen)) return chosen
    throw new Error(`BROWSER_PATH names ${chosen}, which is not there.`)
  }
  const found = onPath(names) ?? installed()
  if (found) return found
  throw new Error('No browser found: install Chromium or Chrome, or set BROWSER_PATH to its program file.')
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

function installed(): string | undefined {
  if (process.getuid?.() !== 0 || !onPath(['apt-get'])) return undefined
  const packages = hasChineseFont() ? ['chromium'] : ['chromium', 'fonts-noto-cjk']
  console.error(`Installing ${packages.join(' and ')}`)
  const apt = (...args: string[]) =>
    execFileSync('apt-get', ['-qq', ...args], {
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
      stdio: ['ignore', 'ignore', 'inherit'],
    })
  apt('update')
  apt('install', '--yes', '--no-install-recommends', ...packages)
  return onPath(names)
}

function hasChineseFont(): boolean {
  try {
    return execFileSync('fc-list', [':lang=zh'], { encoding: 'utf8' }).trim() !== ''
  } catch {
    return false
  }
}
