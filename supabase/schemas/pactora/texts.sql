-- What a contract says of its text: value, dates and parties stand in it under these names.
create or replace function app.pactora_text(p_contract_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'title', c.title, 'is_personal', c.is_personal,
    -- From the moment it is sent: what people sign is what was approved.
    'is_locked', exists (select from public.inkseal_documents where id = c.agreement_id and status <> all ('{declined,voided,expired}'))
      or c.execution_date is not null or exists (select from public.pactora_parties where contract_id = c.id and signing_status = 'signed'),
    'variables', jsonb_build_object(
      'contract_title', c.title, 'contract_number', c.contract_number,
      'contract_value', app.write_money(c.value, c.currency, w.notation ->> 'number_format'),
      'effective_date', app.written_day(c.effective_date), 'expiration_date', app.written_day(c.expiration_date),
      -- Also where the day itself was agreed on.
      'notice_period', coalesce(c.notice_period_days, c.expiration_date - c.renewal_notice_date) || ' days', 'renewal_terms', c.renewal_terms,
      'jurisdiction', c.jurisdiction, 'governing_law', c.governing_law,
      'our_company', coalesce(ours.company, nullif(app.pactora_setting(c.workspace_id, 'general.orgName'), ''), ours.name, w.name), 'our_name', ours.name,
      'counterparty', coalesce(theirs.company, theirs.name), 'counterparty_name', theirs.name, 'counterparty_email', theirs.email),
    'recipients', (
      select coalesce(jsonb_agg(jsonb_build_object('id', id, 'name', name, 'email', coalesce(email, ''), 'role', 'signer', 'color',
        (array['#2563eb', '#059669', '#d97706', '#db2777', '#7c3aed'])[1 + (n - 1) % 5]) order by n), '[]')
      from (select *, row_number() over (order by sequence, created_at, id) as n from public.pactora_parties where contract_id = c.id) p))
  from public.pactora_contracts c join public.workspaces w on w.id = c.workspace_id
  left join lateral (
    select * from public.pactora_parties where contract_id = c.id and role = 'our_company' order by sequence, created_at, id limit 1) ours on true
  left join lateral (
    select * from public.pactora_parties where contract_id = c.id and role not in ('our_company', 'witness') order by sequence, created_at, id limit 1
  ) theirs on true
  where c.id = p_contract_id
$$;

create or replace function app.written_day(p_day date) returns text language sql immutable set search_path = '' as $$
  select to_char(p_day, 'FMDD FMMonth YYYY')
$$;

-- What somebody writes while nobody was asked about this revision begins no other one. Its writers are known from the first word,
-- and its risk no longer is.
create or replace function app.pactora_follow_text(p_contract_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.pactora_contracts c set revision = revision + asked.is_asked::int, analyzed_at = null,
    writers = case when auth.uid() <> all (writers) then writers || auth.uid() else writers end
  from (select exists (select from public.pactora_approvals a join public.pactora_contracts o on o.id = a.contract_id and o.revision = a.revision
    where o.id = p_contract_id) as is_asked) asked
  where id = p_contract_id and (is_asked or analyzed_at is not null or auth.uid() <> all (writers))
$$;

-- What the model found in a text, where that still reads as it did. Who approves a contract depends on its risk.
create or replace function public.pactora_note_risk(p_contract_id uuid, p_revision int, p_text_revision int, p_risk int) returns boolean
language plpgsql security definer set search_path = '' as $$
declare v_text_revision int;
begin
  -- Whoever is storing another text at this moment comes first.
  select content_revision into v_text_revision from public.scrivana_documents
  where record_table = 'pactora_contracts' and record_id = p_contract_id for share;
  update public.pactora_contracts set risk_score = p_risk, analyzed_at = now()
  where id = p_contract_id and revision = p_revision and v_text_revision is not distinct from p_text_revision;
  return found;
end $$;
select app.offer('public.pactora_note_risk(uuid,int,int,int)', 'service_role');

create or replace function app.pactora_refresh_text() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.refresh_texts(tg_table_name, array[new.id]);
  return null;
end $$;

-- In the text of a template the fields belong to "us" and "client", until there are such parties.
create or replace function app.pactora_seat_parties(p_contract_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v record;
begin
  for v in
    select distinct on (seat) case role when 'our_company' then 'us' else 'client' end as seat, id
    from public.pactora_parties where contract_id = p_contract_id and role <> 'witness' order by seat, sequence, created_at, id
  loop
    update public.scrivana_documents set
      content = replace(content::text, format('"recipientId": "%s"', v.seat), format('"recipientId": "%s"', v.id))::jsonb
    where record_table = 'pactora_contracts' and record_id = p_contract_id and not is_locked
      and strpos(content::text, format('"recipientId": "%s"', v.seat)) > 0;
  end loop;
end $$;
