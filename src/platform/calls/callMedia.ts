/** Opens the microphone and, for video calls, the camera. If the camera doesn't work, the call has sound only. */
export async function openCallMedia(isVideo: boolean) {
  const { mediaDevices } = navigator
  const audio = { echoCancellation: true, noiseSuppression: true }
  if (!isVideo) return mediaDevices.getUserMedia({ audio })
  const video = {
    facingMode: 'user',
    width: { ideal: 640 },
    height: { ideal: 480 },
    frameRate: { ideal: 24 },
  }
  return mediaDevices.getUserMedia({ audio, video }).catch(() => mediaDevices.getUserMedia({ audio }))
}
