import type { Definition } from '../../../server/core/ui/definition.ts';
import { resources } from '../../resources.ts';
import { saveButton } from '../shared/editor.ts';
import { page } from '../shared/page.ts';
import { notifications, profileFields, profileMap, publicProfile } from '../shared/profile-form.ts';

export const tree = [
  page(
    'IonNavlbar',
    'Profilo',
    [
      {
        class: 'Container',
        name: 'AvatarContainer',
        className: 'd-flex justify-content-center padding bg-dark',
        style: { gap: '40px' },
        children: [
          {
            class: 'Image',
            name: 'Avatar',
            className: 'avatar',
            src: resources.Avatar,
            alt: 'La tua foto',
            _on: { onClick: 'cambiaFoto' },
          },
          {
            class: 'Container',
            name: 'cntFototessera',
            className:
              'rounded-circle bg-dark-soft bg-size-cover bg-pos-center d-flex align-items-center justify-content-center',
            style: { width: '120px', height: '120px' },
            _on: { onClick: 'cambiaFototessera' },
            children: [
              {
                class: 'IonText',
                name: 'txtFototessera',
                className: 'margin-0 text-center',
                style: { opacity: 0.5 },
                innerText: 'Foto Tessera',
              },
            ],
          },
        ],
      },
      { class: 'IonList', name: 'IonList', className: 'narrow', children: profileFields },
      {
        class: 'IonList',
        name: 'IonListBike',
        className: 'narrow',
        children: [
          { class: 'IonItem', name: 'Divider', type: 'divider', color: 'dark' },
          {
            class: 'IonItem',
            name: 'LeMieMTB',
            type: 'button',
            _on: { onClick: 'apriMtb' },
            children: [{ class: 'IonLabel', name: 'IonLabel', color: 'secondary', innerText: 'Le mie MTB' }],
          },
        ],
      },
      { class: 'IonList', name: 'IonListInfoPubblico', className: 'narrow', children: publicProfile },
      { class: 'IonList', name: 'IonListNotifiche', className: 'narrow', children: notifications },
    ],
    saveButton,
  ),
  { ...profileMap, _on: { onRowComposition: 'componi' } },
] as const satisfies readonly Definition[];
