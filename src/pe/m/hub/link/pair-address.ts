import { HubError } from '../hub-error.ts'

const TOKEN = /^[0-9a-f]{32}$/i
const LOCAL_NAME = /^([a-z0-9-]+\.)+local$/i

/** Reads the address that the computer shows as a link or QR code; refuses whatever is not a local computer. */
export function parseComputerAddress(text: string): { origin: string; token: string } {
  const address = readUrl(String(text).trim())
  if (!address) throw new HubError('请粘贴电脑“手机登记”提供的完整连接地址')
  const web = address.protocol === 'http:' || address.protocol === 'https:'
  if (!web || address.username || address.password || !isLocalHost(address.hostname)) {
    throw new HubError('仅支持教学电脑的局域网地址，请确认手机和电脑连接同一网络')
  }
  const token = address.searchParams.get('t') ?? ''
  if (!TOKEN.test(token)) throw new HubError('连接地址缺少有效配对码，请从电脑重新复制')
  return { origin: address.origin, token }
}

/** The one form in which a pairing is handed on as an address. */
export function pairingAddress({ origin, token }: { origin: string; token: string }): string {
  return `${origin}/m/index.html?t=${encodeURIComponent(token)}`
}

function isLocalHost(host: string): boolean {
  return host === 'localhost' || LOCAL_NAME.test(host) || isLocalIp(host)
}

function isLocalIp(host: string): boolean {
  const parts = host.split('.').map((part) => (/^\d{1,3}$/.test(part) ? Number(part) : Number.NaN))
  if (parts.length !== 4 || !parts.every((part) => part <= 255)) return false
  const [first = 0, second = 0] = parts
  return (
    first === 10 ||
    first === 127 ||
    (first === 192 && second === 168) ||
    (first === 172 && second >= 16 && second <= 31)
  )
}

function readUrl(text: string): URL | undefined {
  try {
    return new URL(text)
  } catch {
    return undefined
  }
}
