/** Where the popup stands beside the element whose properties it shows. */

export interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

const raised = (value: number): number => Math.max(value, 0);

/**
 * Tries left, right, above and below in turn, and lies over the element when none has room. The
 * sides also need the popup's height to fit below the element's top.
 */
export function placeBeside(body: Box, element: Box, { width, height }: { width: number; height: number }) {
  const right = element.left + element.width;
  const bottom = element.top + element.height;
  const fitsDown = element.top + height <= body.height;
  // In a body 1000 wide, a popup of 250 that would start at 800 moves to 690.
  const within = (left: number): number => (left + width > body.width ? body.width - width - 60 : left);
  let place = { left: element.left + element.width / 4, top: element.top + element.height / 4 };
  if (element.left - body.left > 300 && fitsDown) place = { left: element.left - 270, top: element.top };
  else if (body.left + body.width - right > 300 && fitsDown) place = { left: right + 20, top: element.top };
  else if (element.top - body.top > height)
    place = { left: within(raised(element.left)), top: raised(element.top - 270) };
  else if (body.top + body.height - bottom > height)
    place = { left: within(raised(element.left)), top: bottom + 20 };
  // Zero wins over the far edge, so a popup larger than the body still shows its top left corner.
  return {
    left: raised(Math.min(place.left, body.width - width)),
    top: raised(Math.min(place.top, body.height - height)),
  };
}
