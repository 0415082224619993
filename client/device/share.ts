/** Opens the system's share sheet. A browser without a share sheet saves the files instead. */
export async function shareFiles(files: File[]) {
  if (navigator.canShare?.({ files })) {
    try {
      return await navigator.share({ title: 'Shared via Orvellium', files });
    } catch (error) {
      // The person has closed the share sheet.
      if ((error as Error).name === 'AbortError') return;
    }
  }
  for (const file of files) {
    const link = Object.assign(document.createElement('a'), { href: URL.createObjectURL(file), download: file.name });
    link.click();
    setTimeout(() => URL.revokeObjectURL(link.href), 10_000);
  }
}
