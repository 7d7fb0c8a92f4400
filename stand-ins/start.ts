import { rm } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import { parseArgs } from 'node:util'
import encodeQR from 'qr'
import { buildSite } from '../build/site.ts'
import { startCloud } from './cloud/index.ts'
import { startComputer } from './computer/index.ts'
import { defaultOwner, trialAccess } from './owners.ts'
import { ownNetwork } from './phone-app/http-client.ts'
import { startPhoneApp } from './phone-app/index.ts'

const { values } = parseArgs({ options: { port: { type: 'string', default: '8610' } } })
const site = fileURLToPath(new URL('../dist', import.meta.url))

const port = Number(values.port)
/** Where a phone in the same network finds this machine, if it can. */
const reachable = ownNetwork().addresses.find(isPrivate)

/** The app pairs only within a private network. Where this machine is in none, the two share a made-up one. */
const MADE_UP = { computer: '192.168.1.50', phone: '192.168.1.23' }
const network = reachable
  ? ownNetwork()
  : { addresses: [MADE_UP.phone], hosts: { [MADE_UP.computer]: '127.0.0.1' } }
const inBrowser = (address: string) => (reachable ? address : address.replace(MADE_UP.computer, 'localhost'))

const dataDir = (name: string) => fileURLToPath(new URL(`./data/${name}`, import.meta.url))

const cloud = await startCloud({
  port: port + 2,
  host: reachable ?? 'localhost',
  dataDir: dataDir('cloud'),
  adminKey: process.env['PE_ADMIN_KEY'],
}).catch(explainTakenPort)
const computer = await startComputer({
  site,
  port,
  host: reachable ?? MADE_UP.computer,
  cloud,
  dataDir: dataDir('computer'),
}).catch(explainTakenPort)
// Always the same port: a browser keeps the app's storage under it.
const app = await startPhoneApp({
  site,
  cloud,
  network,
  port: port + 1,
  dataDir: dataDir('phone-app'),
}).catch(explainTakenPort)

await rm(site, { recursive: true, force: true })
await buildSite({ outDir: site, cloudApi: cloud.origin, appOrigin: app.origin })

const { teacherPhone, parentPhone, password } = trialAccess
if (reachable) console.log(`\nFor a phone in the same network:\n${terminalCode(computer.pairingAddress)}`)
console.log(`
Begin in the phone app, best in a narrow window: ${app.open('/pe/m/index.html')}
  ${defaultOwner.teacherName} is signed in. To sign in anew: ${teacherPhone}, as a parent ${parentPhone}, password ${password}.
  To pair it, choose 扫不了码？粘贴电脑地址 and paste ${computer.pairingAddress}
The same pages without the app: ${inBrowser(computer.pairingAddress)}

The teacher's computer, where records arrive: ${inBrowser(computer.deskAddress)}
  its fitness records:                        ${computer.fitnessDeskAddress}
  its training desk and operator's console:   ${computer.workbenchAddress}
The app's keys, accounts and troubles:        ${app.open('/app-control/')}
The cloud's SMS codes and link codes:         ${cloud.controlAddress}`)

function explainTakenPort(error: NodeJS.ErrnoException & { port?: number }): never {
  if (error.code !== 'EADDRINUSE') throw error
  console.error(`Port ${error.port} is taken. Choose another one: npm start -- --port ${port + 10}`)
  process.exit(1)
}

/** Phones take a computer only at such an address. */
function isPrivate(address: string): boolean {
  return /^(10|192\.168|172\.(1[6-9]|2\d|3[01]))\./.test(address)
}

/** The QR code in half lines, in colours of its own so that a light terminal does not turn it inside out. */
function terminalCode(text: string): string {
  return encodeQR(text, 'ascii', { ecc: 'low' })
    .trimEnd()
    .split('\n')
    .map((line) => `\x1b[97;40m${line}\x1b[0m`)
    .join('\n')
}
