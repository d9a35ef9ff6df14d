import { useEffect, useState } from "react";

/** An address under which an `img` or a `video` can show the blob, for as long as it is drawn. */
export function useBlobAddress(blob: Blob | undefined): string | undefined {
  const [made, setMade] = useState<{ blob: Blob; address: string }>();
  useEffect(() => {
    if (!blob) return;
    const address = URL.createObjectURL(blob);
    setMade({ blob, address });
    return () => URL.revokeObjectURL(address);
  }, [blob]);
  return made?.blob === blob ? made?.address : undefined;
}
