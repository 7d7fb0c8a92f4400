import { createHash, createHmac } from 'node:crypto'
import type { Signer } from './device.ts'

/** Answer to the question that anybody may ask: is this the computer with that key? */
export function helloReply(signer: Signer, nonce: string, pairToken?: string) {
  const { version, algorithm, deviceId, publicKeySpki } = signer.identity
  return {
    ok: true,
    hint: sha256(message('lanyue/hub-hello/v1', deviceId, publicKeySpki, nonce)),
    proof: {
      nonce,
      deviceId,
      algorithm,
      signature: signer.sign(message('lanyue/hub-hello-proof/v1', deviceId, nonce)),
    },
    ...(pairToken !== undefined && {
      pairProof: createHmac('sha256', pairToken)
        .update(
          message(
            'lanyue/hub-pair-proof/v1',
            JSON.stringify([version, algorithm, deviceId, publicKeySpki]),
            nonce,
          ),
        )
        .digest('hex'),
    }),
  }
}

/** Proof, for a phone that already showed the pairing code, that the device key is in this computer. */
export function possessionProof(signer: Signer, nonce: string) {
  const { deviceId, algorithm } = signer.identity
  return {
    nonce,
    deviceId,
    algorithm,
    signature: signer.sign(message('lanyue/device-possession/v1', deviceId, nonce)),
  }
}

export function sha256(data: string | Uint8Array): string {
  return createHash('sha256').update(data).digest('hex')
}

/** Each proof's text starts with a label of its own, so that none can stand in for another. */
function message(label: string, ...parts: string[]): string {
  return [label, ...parts].join('\n')
}
