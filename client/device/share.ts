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
    // Chrome saves only ten files a second, and drops the others.
    await new Promise(done => setTimeout(done, 200));
  }
}
/** Whether the person's tap was too long ago: some seconds after it, browsers don't open the share sheet any more. */
export const needsAnotherTap = (files: File[]) =>
  !!navigator.canShare?.({ files }) && navigator.userActivation?.isActive === false;
