import { abs, absProperties, absStyle, absUrl, requireAbs } from './addresses.ts';
import { getCursorPos, getKey, setCursorPos } from './keys.ts';
import * as lookups from './lookups.ts';
import { Client } from './namespace.ts';
import { deleteCookie, getCookie, getQueryVariable } from './page.ts';
import { base64FileDecode, getRESTQueryString } from './requests.ts';

export const capitalize = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);

/** What pages around the app, and scripts that come later, find as `Utils` of `Client`. */
export const Utils = {
  absProperties,
  getQueryVariable,
  abs,
  requireAbs,
  absStyle,
  absUrl,
  findElemPos: lookups.findElemPos,
  capitalize,
  getCookie,
  deleteCookie,
  getKey,
  findElementFromDomObj: lookups.elementOfNode,
  findParentElementFromDomObj: lookups.ownerOfNode,
  isLastFocusableNode: lookups.isLastFocusableNode,
  isFirstFocusableNode: lookups.isFirstFocusableNode,
  getCursorPos,
  setCursorPos,
  base64FileDecode,
  getRESTQueryString,
  isMyParent: lookups.isMyParent,
  getParentWithClass: lookups.getParentWithClass,
  getDomObjByCursorPos: lookups.getDomObjByCursorPos,
  getRelatedDomObj: lookups.getRelatedDomObj,
};
Client['Utils'] = Utils;
