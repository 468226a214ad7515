-- Removes a member, with all that is personal. What the club goes on with passes to one of the staff.
-- psql knows both by their e-mails, from its variables "member" and "staff".
set club.member = :'member';
set club.staff = :'staff';

do $$
declare
  leaver char(24) := (select Codice from Utenti where Email = lower(current_setting('club.member')));
  heir char(24) := (
    select Codice from Utenti
    where Email = lower(current_setting('club.staff')) and Ruolo = 'A' and Codice <> leaver
  );
  pictures text := (
    select string_agg(name, ' ') from (
      select unnest(array[Foto, Fototessera, FotoCertificato]) from Utenti where Codice = leaver
      union select Foto from Mtb where IDUtente = leaver
      union select FotoCertificato from Iscrizione where IDUtente = leaver
    ) as own (name) where name <> ''
  );
begin
  if leaver is null then raise 'Nobody has the e-mail %', current_setting('club.member'); end if;
  if heir is null then raise 'Nobody else of the staff has the e-mail %', current_setting('club.staff'); end if;

  update Eventi set IDUtente = heir where IDUtente = leaver;
  update Giri set IDUtente = heir where IDUtente = leaver;
  update News set IDUtente = heir where IDUtente = leaver;
  update Video set IDUtente = heir where IDUtente = leaver;
  update Merchandising set IDUtente = heir where IDUtente = leaver;
  -- What has been booked and not collected is there for others again.
  update Merchandising set Prenotazioni = Prenotazioni - pieces, Disponibilita = Disponibilita + pieces
    from (
      select IDMerchandising, sum(Quantita) as pieces from Prenotazione
      where IDUtente = leaver and Stato = 'P' group by IDMerchandising
    ) as booked where Codice = IDMerchandising;
  delete from Prenotazione where IDUtente = leaver and Stato = 'P';
  -- The shop counts its pieces by the others.
  update Prenotazione set IDUtente = heir, Nota = null where IDUtente = leaver;
  update Prenotazione set IDUtenteConsegna = heir where IDUtenteConsegna = leaver;
  -- Others have paid these.
  update Acconti set IDAdmin = heir where IDAdmin = leaver;

  -- The board keeps what it tells of the club's events, news and goods, without the name.
  delete from Bacheca where IDUtente = leaver and Tipo not in ('E', 'C', 'A', 'D', 'G', 'M', 'V', 'W');
  update Bacheca
    set IDUtente = heir, Messaggio = regexp_replace(Messaggio, '^<b>[^<]*</b> ha ', '<b>Il club</b> ha ')
    where IDUtente = leaver;
  delete from BachecaLettura where IDUtente = leaver;
  delete from NewsLettura where IDUtente = leaver;
  delete from Votazione where IDUtente = leaver;
  delete from Partecipanti where IDUtente = leaver;
  delete from Iscrizione where IDUtente = leaver;
  delete from Codici where IDUtente = leaver;
  delete from z_accesso where member = leaver;
  delete from z_recupero where member = leaver;
  -- Bikes, phones and deposits go along.
  delete from Utenti where Codice = leaver;

  if pictures is not null then
    raise notice 'Pictures to delete in data/apps/club/files/uploaded: %', pictures;
  end if;
end $$;
