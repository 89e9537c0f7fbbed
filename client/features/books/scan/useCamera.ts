import { onScopeDispose, ref, type Ref } from 'vue'

/** Adds `torch`, the camera light, which TypeScript's own types lack. */
type WithTorch<Type> = Type & { torch?: boolean }

/** Shows the rear camera in a video, and releases it when the page is left. */
export function useCamera(video: Readonly<Ref<HTMLVideoElement | null>>) {
  const cameraState = ref<'starting' | 'on' | 'off'>('starting')
  const { hasTorch, isTorchOn, toggleTorch, setTorchTrack } = useTorch()
  let stream: MediaStream | null = null
  let hasLeftPage = false

  /** Requests the camera. Returns null if there is none or the reader doesn't allow it. */
  async function requestCamera(): Promise<MediaStream | null> {
    const rearCamera = { facingMode: { ideal: 'environment' }, width: { ideal: 1280 } }
    try {
      return await navigator.mediaDevices?.getUserMedia({ video: rearCamera }) ?? null
    } catch {
      return null
    }
  }

  async function startCamera() {
    cameraState.value = 'starting'
    stream = await requestCamera()
    // The page may have been left while the browser asked for permission.
    if (hasLeftPage) return stopCamera()
    const [track] = stream?.getVideoTracks() ?? []
    if (!track || !video.value) return stopCamera()

    track.addEventListener('ended', stopCamera)
    video.value.srcObject = stream
    await video.value.play().catch(() => {})
    const wasStoppedMeanwhile = !stream
    if (wasStoppedMeanwhile) return
    setTorchTrack(track)
    cameraState.value = 'on'
  }

  function stopCamera() {
    stream?.getTracks().forEach(track => track.stop())
    stream = null
    if (video.value) video.value.srcObject = null
    cameraState.value = 'off'
    setTorchTrack(null)
  }

  onScopeDispose(() => {
    hasLeftPage = true
    stopCamera()
  })

  return { cameraState, hasTorch, isTorchOn, startCamera, stopCamera, toggleTorch }
}

function useTorch() {
  const hasTorch = ref(false)
  const isTorchOn = ref(false)
  let videoTrack: MediaStreamTrack | null = null

  function setTorchTrack(track: MediaStreamTrack | null) {
    videoTrack = track
    const capabilities: WithTorch<MediaTrackCapabilities> | undefined = track?.getCapabilities?.()
    hasTorch.value = !!capabilities?.torch
    isTorchOn.value = false
  }

  async function toggleTorch() {
    const torchConstraint: WithTorch<MediaTrackConstraintSet> = { torch: !isTorchOn.value }
    try {
      await videoTrack?.applyConstraints({ advanced: [torchConstraint] })
      isTorchOn.value = !isTorchOn.value
    } catch {
      hasTorch.value = false
    }
  }
  return { hasTorch, isTorchOn, toggleTorch, setTorchTrack }
}
