/** The system's share sheet; where there is none, files are saved instead. */
export async function shareFiles(files: File[]) {
  if (navigator.canShare?.({ files })) {
    try {
      return await navigator.share({ title: 'Shared via Orvellium', files });
    } catch (error) {
      // Closed by the person, who wanted nothing then.
      if ((error as Error).name === 'AbortError') return;
    }
  }
  for (const file of files) {
    const link = Object.assign(document.createElement('a'), { href: URL.createObjectURL(file), download: file.name });
    link.click();
    setTimeout(() => URL.revokeObjectURL(link.href), 10_000);
  }
}
