alter table public.sharewick_option_grants add column hr_last_day date;
comment on column public.sharewick_option_grants.hr_last_day is
  'The last day that HR has entered. While "termination_date" is the same, it follows HR.';

alter table public.sharewick_exercise_requests add column exercise_date date;
comment on column public.sharewick_exercise_requests.exercise_date is 'The day on which the holder asked, which counts for options, value and ledger.';
alter table public.sharewick_exercise_requests disable trigger user;
update public.sharewick_exercise_requests r set exercise_date = (r.requested_at at time zone coalesce(w.timezone, 'UTC'))::date
from public.sharewick_companies c join public.workspaces w on w.id = c.workspace_id where c.id = r.company_id;
alter table public.sharewick_exercise_requests enable trigger user;
-- Whoever names no day asks today, which the workspace knows.
alter table public.sharewick_exercise_requests
  alter column exercise_date set default 'infinity', alter column exercise_date set not null;
grant insert (exercise_date) on public.sharewick_exercise_requests to authenticated;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function sharewick_end_service(uuid,uuid[],date,uuid);

create or replace function app.tell_equity_of_people() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_gone constant text[] := array['terminated', 'resigned'];
  v_leaves constant boolean := new.employment_status = any (v_gone) or new.leaves_as is not null;
  v_left constant boolean := tg_op = 'UPDATE' and (old.employment_status = any (v_gone) or old.leaves_as is not null);
  v_last_day constant date := case when v_leaves then coalesce(new.termination_date, app.people_day(new.workspace_id)) end;
  v_holders constant uuid[] := array[new.sharewick_shareholder_id, case when tg_op = 'UPDATE' then old.sharewick_shareholder_id end];
  v_holder public.sharewick_shareholders;
  v_company uuid;
begin
  -- Each grant looks up its last day anew.
  update public.sharewick_option_grants g set shareholder_id = g.shareholder_id
  from public.sharewick_shareholders h, public.sharewick_companies c
  where h.id = g.shareholder_id and c.id = g.company_id and c.workspace_id = new.workspace_id and g.archived_at is null
    and (h.id = any (v_holders) or lower(trim(h.email)) in (
      select lower(trim(email)) from public.sharewick_shareholders where id = any (v_holders) and trim(email) <> ''))
    and app.service_ends(h.id, g.grant_date) is distinct from g.hr_last_day;
  if v_leaves and v_left then
    update public.sharewick_crewden_sync_events set payload = payload || jsonb_build_object('termination_date', v_last_day)
    where employee_id = new.id and status = 'pending' and event_type = 'termination_pte';
    return new;
  elsif tg_op = 'INSERT' and (v_leaves or new.hire_date < current_date - 90) then
    -- Whoever has been here for years is no news.
    return new;
  elsif tg_op = 'UPDATE' and not v_leaves and not v_left then
    return new;
  elsif v_left then
    -- They stay after all, or are back.
    update public.sharewick_crewden_sync_events set status = 'dismissed', resolved_at = now()
    where employee_id = new.id and status = 'pending' and event_type = 'termination_pte';
    if old.employment_status <> all (v_gone) or new.hire_date is not distinct from old.hire_date then return new; end if;
  end if;

  -- A link may name any id; only holders of the same workspace are told about.
  select h.* into v_holder from public.sharewick_shareholders h
  join public.sharewick_companies c on c.id = h.company_id
  where h.id = new.sharewick_shareholder_id and c.workspace_id = new.workspace_id;
  -- Without a link the company is only clear where the workspace has just one.
  select coalesce(v_holder.company_id, case when count(*) = 1 then (array_agg(c.id))[1] end) into v_company
  from public.sharewick_companies c where c.workspace_id = new.workspace_id;

  insert into public.sharewick_crewden_sync_events (
    workspace_id, company_id, event_type, shareholder_id, employee_id, payload)
  values (
    new.workspace_id, v_company, case when v_leaves then 'termination_pte' else 'new_hire' end, v_holder.id, new.id,
    jsonb_build_object(
      'employee_name', new.first_name || ' ' || new.last_name,
      'job_title', new.job_title,
      'email', new.email,
      'hire_date', new.hire_date,
      'termination_date', v_last_day,
      'employment_status', new.employment_status,
      'shareholder_name', v_holder.name
    )
  );
  return new;
end $$;

create or replace function app.note_agreement(
  p_document_id uuid, p_signer_id uuid, p_action text, p_entry jsonb default '{}', p_metadata jsonb default '{}'
) returns void language sql set search_path = '' as $$
  insert into public.inkseal_audit_trail (document_id, signer_id, action, ip_address, user_agent, metadata, created_at)
  select p_document_id, p_signer_id, p_action, p_entry ->> 'ip', left(p_entry ->> 'agent', 500),
    coalesce((select jsonb_build_object('signer_name', name, 'email', email) from public.inkseal_signers where id = p_signer_id), '{}')
      || p_metadata,
    greatest(now(), max(created_at) + interval '1 microsecond')
  from public.inkseal_audit_trail where document_id = p_document_id
$$;

create or replace function app.signer_then(p_signer_id uuid, p_metadata jsonb, p_at timestamptz)
returns table (name text, email text) language sql stable security definer set search_path = '' as $$
  select f.name, f.email from (
    select 1 as rank, p_metadata ->> 'signer_name' as name, p_metadata ->> 'email' as email
    union all
    (select 2, coalesce(metadata ->> 'from', split_part(metadata ->> 'before', ' <', 1)),
      coalesce(metadata ->> 'from_email', nullif(rtrim(split_part(metadata ->> 'before', ' <', 2), '>'), ''))
    from public.inkseal_audit_trail
    where not p_metadata ? 'signer_name' and signer_id = p_signer_id and created_at > p_at
      and action in ('delegated', 'delegation_ended', 'signer_changed')
    order by created_at limit 1)
    union all
    select 3, s.name, s.email from public.inkseal_signers s where s.id = p_signer_id
    union all
    select 4, null, p_metadata ->> 'email'
  ) f where f.name is not null or f.rank = 4 order by f.rank limit 1
$$;

create or replace function public.inkseal_follow_delegation(p_id uuid) returns setof uuid
language plpgsql security definer set search_path = '' as $$
declare
  v public.inkseal_delegations;
  v_signer record;
begin
  select * into v from public.inkseal_delegations where id = p_id for update;
  if v.status in ('active', 'pending') then
    update public.inkseal_delegations set
      status = case when ends_on < current_date then 'expired' when starts_on > current_date then 'pending' else 'active' end
    where id = p_id returning * into v;
  end if;
  if v.status in ('expired', 'revoked') then
    for v_signer in
      select s.id, s.document_id, s.name, s.email, s.stands_in_for, d.status as document_status from public.inkseal_signers s
      join public.inkseal_documents d on d.id = s.document_id
      where s.stands_in_for ->> 'delegation_id' = p_id::text and s.status = 'pending'
        and d.status in ('draft', 'sent', 'pending', 'in_progress', 'expired')
    loop
      update public.inkseal_signers set name = v_signer.stands_in_for ->> 'name', email = v_signer.stands_in_for ->> 'email', stands_in_for = null
      where id = v_signer.id;
      perform app.note_agreement(v_signer.document_id, v_signer.id, 'delegation_ended', '{}',
        jsonb_build_object('from', v_signer.name, 'from_email', v_signer.email, 'to', v_signer.stands_in_for ->> 'name'));
      -- One that has expired may be extended later, and its signers hear of it then.
      if v_signer.document_status <> 'expired' then return next v_signer.document_id; end if;
    end loop;
  end if;
  return query select d.id from public.inkseal_documents d
    where app.covers(v, d) and d.status in ('pending', 'in_progress') and exists (
      select from public.inkseal_signers s join auth.users u on lower(u.email) = lower(trim(s.email))
      where s.document_id = d.id and s.status = 'pending' and u.id = v.delegator_id);
end $$;

select app.offer('public.inkseal_follow_delegation(uuid)', 'service_role');

create or replace function public.inkseal_audit_log(
  p_workspace_id uuid, p_from timestamptz default null, p_to timestamptz default null,
  p_document_id uuid default null, p_after bigint default 0
) returns table (
  number bigint, id uuid, at text, document_id uuid, document_title text, action text, signer_id uuid,
  signer_name text, signer_email text, ip_address text, user_agent text, geolocation text, metadata text,
  details_hash text, previous_hash text, event_hash text, is_deleted boolean, is_anonymized boolean, actor text
) language sql stable set search_path = '' as $$
  select s.number, s.entry_id, app.utc_text(coalesce(e.created_at, s.created_at)), s.document_id, d.title,
    coalesce(e.action, s.action), s.signer_id,
    g.name, g.email, e.ip_address, e.user_agent, e.geolocation::text, coalesce(e.metadata::text, '{}'),
    s.details_hash, s.previous_hash, s.event_hash, e.id is null,
    -- Only a retention rule takes details away by right.
    s.document_id in (select r.document_id from public.inkseal_retention_events r
      where r.workspace_id = p_workspace_id and r.outcome = 'anonymized' and r.document_id is not null),
    app.audit_actor(coalesce(e.action, s.action), e.metadata, d.created_by, g.name, g.email)
  from public.inkseal_audit_seals s
  join public.inkseal_documents d on d.id = s.document_id
  left join public.inkseal_audit_trail e on e.id = s.entry_id
  cross join lateral app.signer_then(s.signer_id, coalesce(e.metadata, '{}'), coalesce(e.created_at, s.created_at)) g
  where d.workspace_id = p_workspace_id and s.number > p_after
    and (p_document_id is null or s.document_id = p_document_id)
    and (p_from is null or s.created_at >= p_from) and (p_to is null or s.created_at < p_to)
  order by s.number limit 1000
$$;

select app.offer('public.inkseal_audit_log(uuid,timestamp with time zone,timestamp with time zone,uuid,bigint)', 'authenticated');

create or replace function public.inkseal_audit_events(
  p_workspace_id uuid, p_text text default '', p_actions text[] default '{}', p_action text default null, p_most integer default 500
) returns table (
  id uuid, document_id uuid, document_title text, action text, actor text, recipient text, ip_address text, created_at timestamptz
) language sql stable security definer set search_path = '' as $$
  select * from (
    select e.id, e.document_id, d.title, e.action,
      app.audit_actor(e.action, e.metadata, d.created_by, g.name, g.email) as actor,
      case when e.action in ('delivered', 'reminder_sent') then coalesce(g.name, g.email) end as recipient,
      e.ip_address, e.created_at
    from public.inkseal_audit_trail e
    join public.inkseal_documents d on d.id = e.document_id
    cross join lateral app.signer_then(e.signer_id, e.metadata, e.created_at) g
    where d.workspace_id = p_workspace_id and p_workspace_id = any (app.my_agreement_workspaces())
      and (p_action is null or e.action = p_action) and d.id <> all (app.my_closed_agreements())
  ) found
  where p_text = '' or action = any (p_actions)
    or strpos(lower(concat_ws(' | ', title, actor, recipient, ip_address)), lower(p_text)) > 0
  order by created_at desc, id limit least(p_most, 5000)
$$;

select app.offer('public.inkseal_audit_events(uuid,text,text[],text,integer)', 'authenticated');

create or replace function public.inkseal_read_ceremony(p_entry jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_signer public.inkseal_signers;
  v_document public.inkseal_documents;
  v_step text;
  v_sender jsonb;
  v_signed_file text;
begin
  select * into v from app.enter_ceremony(p_entry);
  v_signer := v.signer;
  v_document := v.document;
  v_sender := (
    select jsonb_build_object(
      'name', (select coalesce(display_name, email) from public.profiles
        where user_id = coalesce(v_document.owner_id, v_document.created_by)),
      'company', coalesce(nullif(b.company_name, ''), w.name),
      -- From the backend's own root on: people outside reach it by another name.
      'logo_url', case when b.signing_show_branding then
        regexp_replace(b.logo_url, '^https?://[^/]+(?=/storage/v1/object/public/branding/)', '') end,
      'color', b.primary_color, 'welcome', nullif(b.signing_page_message, ''),
      'look', case when b.workspace_id is not null then jsonb_build_object(
        'theme', b.signing_page_theme, 'title', nullif(b.signing_page_title, ''), 'background', nullif(b.signing_page_bg, ''),
        'button', nullif(b.signing_button_text, ''), 'has_progress', b.signing_show_progress, 'has_company', b.signing_show_branding,
        'accent', b.accent_color, 'font', b.font_family, 'radius', b.border_radius, 'is_powered', b.show_powered_by) end)
    from public.workspaces w left join public.inkseal_branding b on b.workspace_id = w.id
    where w.id = v_document.workspace_id);
  if v.missing <> '{}' then
    return jsonb_build_object('missing', v.missing, 'sender', v_sender,
      'email_hint', regexp_replace(v_signer.email, '^(.)[^@]*', '\1•••'));
  end if;

  v_step := app.ceremony_step(v_signer, v_document);
  if v_step = 'draft' then
    raise exception 'This agreement is not open for signing yet.' using errcode = 'PT409', detail = 'draft';
  elsif v_step = 'unopened' then
    -- Sent, but the backend has not read its file yet: it does so now, and asks again.
    return jsonb_build_object('unopened', v_document.id);
  end if;
  if v_step = 'open' then
    if v_signer.viewed_at is null then
      update public.inkseal_signers set viewed_at = now() where id = v_signer.id;
      perform app.note_agreement(v_document.id, v_signer.id, 'viewed', p_entry, jsonb_build_object('identity', v.proof));
    end if;
    insert into public.inkseal_signer_events (document_id, signer_id, event_type, ip_address)
    select v_document.id, v_signer.id, 'link_clicked', p_entry ->> 'ip'
    where not exists (
      select from public.inkseal_signer_events
      where signer_id = v_signer.id and event_type = 'link_clicked' and created_at > now() - interval '10 minutes');
  end if;
  if v_document.status = 'completed' then
    v_signed_file := split_part(split_part(v_document.signed_file_url, '/inkseal-documents/', 2), '?', 1);
  end if;
  return jsonb_build_object(
    'step', v_step, 'sender', v_sender,
    'form', app.shown_form(v_document.id, v_signer.id),
    'agreement', jsonb_build_object(
      'id', v_document.id, 'title', v_document.title, 'message', v_document.message,
      'page_count', v_document.page_count, 'expires_at', v_document.expires_at,
      'completed_at', v_document.completed_at,
      'file', case when v_step in ('open', 'waiting', 'signed', 'copy', 'completed') then
        split_part(split_part(v_document.file_url, '/inkseal-documents/', 2), '?', 1) end,
      'signed_file', v_signed_file,
      'sha256', (select sha256 from public.inkseal_file_digests
        where document_id = v_document.id and kind = 'original' order by created_at limit 1),
      'signed_sha256', (select sha256 from public.inkseal_file_digests
        where document_id = v_document.id and path = v_signed_file)),
    'signer', jsonb_build_object('id', v_signer.id, 'name', v_signer.name, 'email', v_signer.email,
      'role', v_signer.role, 'signed_at', v_signer.signed_at, 'has_consented', v_signer.consented_at is not null,
      'stands_in_for', v_signer.stands_in_for ->> 'name'),
    'fields', (select coalesce(jsonb_agg(to_jsonb(f) - array['created_at', 'updated_at']
        order by f.page_number, f.y, f.x, f.id), '[]')
      from public.inkseal_fields f where f.document_id = v_document.id and f.signer_id = v_signer.id),
    'filled', (select coalesce(jsonb_agg(jsonb_build_object('id', f.id, 'field_type', f.field_type,
        'page_number', f.page_number, 'x', f.x, 'y', f.y, 'width', f.width, 'height', f.height,
        'font_size', f.font_size, 'value', f.value)), '[]')
      from public.inkseal_fields f
      where f.document_id = v_document.id and f.signer_id is distinct from v_signer.id and trim(f.value) <> ''),
    'watermarks', (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'text', text, 'opacity', opacity,
        'rotation', rotation, 'font_size', font_size, 'color', color, 'position', position) order by created_at, id), '[]')
      from public.inkseal_watermarks where document_id = v_document.id and enabled));
end $$;

select app.offer('public.inkseal_read_ceremony(jsonb)', 'service_role');

create or replace function app.price_exercise() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_today constant date := (select app.people_day(workspace_id) from public.sharewick_companies where id = new.company_id);
begin
  new.exercise_date := least(new.exercise_date, v_today);
  select g.strike_price, coalesce(
    (select v.fmv_per_share from app.valuation_on(g.company_id, new.exercise_date) v),
    nullif(g.current_fmv, 0), g.grant_date_fmv, 0)
  into new.strike_price_at_request, new.fmv_at_request
  from public.sharewick_option_grants g where g.id = new.grant_id and g.company_id = new.company_id;
  return new;
end $$;

create or replace function app.enter_expense(p public.sharewick_journal_postings, c public.sharewick_companies) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_day constant date := make_date(p.period_year, p.period_month, 1) + interval '1 month - 1 day';
  v_name constant text := 'Stock-based compensation, ' || to_char(v_day, 'FMMonth YYYY');
  v_is_back constant boolean := p.kind = 'sbc_reversal';
  v_booked_on constant date := case when v_is_back and app.closed_because(c.ledgra_company_id, v_day,
      array[c.ledgra_sbc_expense_account_id, c.ledgra_apic_account_id]) is not null
    then (now() at time zone 'utc')::date else v_day end;
  v_old public.sharewick_journal_postings;
  v_entry uuid;
begin
  if p.payload ? 'reverses' then
    select * into v_old from public.sharewick_journal_postings
    where id::text = p.payload ->> 'reverses' and sharewick_company_id = p.sharewick_company_id;
    if v_old.journal_entry_id is null then
      raise exception 'The posting that this takes back is not in the books.' using errcode = '23514';
    elsif (v_old.kind, p.kind, v_old.amount, v_old.currency, v_old.period_year, v_old.period_month)
      is distinct from ('sbc_expense', 'sbc_reversal', p.amount, p.currency, p.period_year, p.period_month)
    then
      raise exception 'This differs from the posting that it takes back.' using errcode = '23514';
    end if;
    return app.reverse_entry(v_old.journal_entry_id, v_booked_on, p.payload ->> 'reason');
  end if;

  if c.ledgra_sbc_expense_account_id is null or c.ledgra_apic_account_id is null then
    raise exception 'Choose the accounts for expense and equity first.' using errcode = '23514';
  end if;
  v_entry := app.post_entry(c.ledgra_company_id,
    jsonb_build_object('date', v_booked_on, 'description', v_name, 'source_type', 'stock_compensation', 'source_id', p.id,
      'currency', p.currency, 'exchange_rate', app.known_rate(c.ledgra_company_id, p.currency, v_day)),
    jsonb_build_array(
      jsonb_build_object('account_id', c.ledgra_sbc_expense_account_id, 'description', v_name,
        case when v_is_back then 'credit' else 'debit' end, p.amount),
      jsonb_build_object('account_id', c.ledgra_apic_account_id, 'description', v_name,
        case when v_is_back then 'debit' else 'credit' end, p.amount)));
  if v_entry is null then
    raise exception 'The amount is too small to be booked.' using errcode = '23514';
  end if;
  return v_entry;
end $$;

create or replace function public.sharewick_accept_grants(p_grant_ids uuid[], p_day date) returns int
language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  update public.sharewick_option_grants set status = 'vesting', accepted_at = p_day + time '12:00' at time zone 'utc'
  where id = any (p_grant_ids) and status = 'offered' and archived_at is null
    and company_id = any (app.my_managed_companies()) and p_day between grant_date and current_date + 1;
  get diagnostics v_count = row_count;
  if v_count <> cardinality(p_grant_ids) then
    raise exception 'Some of these offers are gone, younger than that day, or not yours to record. Nothing was changed.'
      using errcode = '42501';
  end if;
  return v_count;
end $$;

select app.offer('public.sharewick_accept_grants(uuid[],date)', 'authenticated');

create or replace function public.sharewick_end_service(
  p_company_id uuid, p_grant_ids uuid[], p_last_day date default null, p_event_id uuid default null,
  p_keeps_early boolean default false
) returns void language plpgsql set search_path = '' as $$
declare v_changed int;
begin
  update public.sharewick_option_grants set termination_date = p_last_day
  where company_id = p_company_id and id = any (p_grant_ids);
  get diagnostics v_changed = row_count;
  if v_changed = 0 or v_changed <> cardinality(p_grant_ids) then
    raise exception 'Some of these grants are gone, or are not yours to change. Nothing was changed.'
      using errcode = '42501';
  end if;
  if p_keeps_early then
    update public.sharewick_vesting_events set vest_date = p_last_day
    where grant_id = any (p_grant_ids) and vest_date > p_last_day
      and vest_date <= (select app.people_day(workspace_id) from public.sharewick_companies where id = p_company_id);
  end if;
  update public.sharewick_crewden_sync_events set status = 'handled', resolved_at = now() where id = p_event_id;
end $$;

select app.offer('public.sharewick_end_service(uuid,uuid[],date,uuid,boolean)', 'authenticated');

create or replace function app.service_ends(p_holder_id uuid, p_grant_date date) returns date
language sql stable security definer set search_path = '' as $$
  select coalesce(app.last_day_here(e.id, p_grant_date),
    case when e.employment_status in ('terminated', 'resigned') and e.termination_date is null then app.people_day(e.workspace_id) end)
  from public.sharewick_shareholders h
  join public.sharewick_companies c on c.id = h.company_id
  join public.crewden_employees e on e.workspace_id = c.workspace_id
  join public.sharewick_shareholders l on l.id = e.sharewick_shareholder_id
  join public.sharewick_companies lc on lc.id = l.company_id and lc.workspace_id = c.workspace_id
  where h.id = p_holder_id and (l.id = h.id or trim(l.email) <> '' and lower(trim(l.email)) = lower(trim(h.email)))
  order by l.id = h.id desc, e.id limit 1
$$;

create or replace function app.end_with_service() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_last_day constant date := app.service_ends(new.shareholder_id, new.grant_date);
begin
  if new.termination_date is not distinct from new.hr_last_day or new.termination_date = v_last_day then
    new.termination_date := v_last_day;
    new.hr_last_day := v_last_day;
  end if;
  return new;
end $$;

create or replace function app.tie_to_staff(p_grant_ids uuid[], p_employee_id uuid default null) returns void
language plpgsql set search_path = '' as $$
declare
  g record;
  v_linked uuid;
  v_holder uuid;
begin
  for g in
    select o.id, o.company_id, o.shareholder_id, o.recipient_name, nullif(lower(trim(o.recipient_email)), '') as email, e.id as employee_id
    from public.sharewick_option_grants o
    join public.sharewick_companies c on c.id = o.company_id
    left join public.crewden_employees e on e.workspace_id = c.workspace_id
      and case when p_employee_id is null then trim(e.email) <> '' and lower(trim(e.email)) = lower(trim(o.recipient_email))
        else e.id = p_employee_id end
    where o.id = any (p_grant_ids) order by o.grant_date, o.id
  loop
    select sharewick_shareholder_id into v_linked from public.crewden_employees where id = g.employee_id;
    select id into v_holder from public.sharewick_shareholders
    where company_id = g.company_id and archived_at is null
      and (id in (g.shareholder_id, v_linked) or lower(trim(email)) = g.email)
    order by id = g.shareholder_id desc nulls last, id = v_linked desc nulls last, created_at, id limit 1;
    if v_holder is null and g.employee_id is not null then
      insert into public.sharewick_shareholders (company_id, name, email, type)
      values (g.company_id, g.recipient_name, g.email, 'employee') returning id into v_holder;
    end if;
    if g.shareholder_id is null and v_holder is not null then
      update public.sharewick_option_grants set shareholder_id = v_holder where id = g.id;
    end if;
    if g.employee_id is not null and v_linked is null
      and not exists (select from public.crewden_employees where sharewick_shareholder_id = v_holder) then
      update public.crewden_employees set sharewick_shareholder_id = v_holder where id = g.employee_id;
    end if;
    update public.sharewick_crewden_sync_events set status = 'handled', resolved_at = now()
    where employee_id = g.employee_id and event_type = 'new_hire' and status = 'pending';
  end loop;
end $$;

create or replace function public.sharewick_add_grants(p_company_id uuid, p_grants jsonb) returns setof public.sharewick_option_grants
language plpgsql set search_path = '' as $$
declare
  v_grant jsonb;
  v_id uuid;
  v_ids uuid[] := '{}';
begin
  for v_grant in select * from jsonb_array_elements(p_grants) loop
    v_id := gen_random_uuid();
    perform app.write_rows('public.sharewick_option_grants', p_company_id,
      jsonb_build_array(v_grant - 'employee_id' || jsonb_build_object('id', v_id)));
    perform app.tie_to_staff(array[v_id], (v_grant ->> 'employee_id')::uuid);
    v_ids := v_ids || v_id;
  end loop;
  return query select * from public.sharewick_option_grants where id = any (v_ids);
end $$;

select app.offer('public.sharewick_add_grants(uuid,jsonb)', 'authenticated');

create or replace function public.sharewick_import_records(p_company_id uuid, p_payload jsonb) returns jsonb
language plpgsql set search_path = '' as $$
declare
  v_none constant uuid := '00000000-0000-0000-0000-000000000000';
  v_source text := coalesce(p_payload ->> 'source', 'a file');
  v_given int;
  v_count int;
  v_inserted int := 0;
  v_classes int := 0;
begin
  -- Two imports of one file at the same moment would both find nothing there.
  perform pg_advisory_xact_lock(hashtextextended('import ' || p_company_id, 0));
  select sum(jsonb_array_length(app.list(p_payload -> list))) into v_given
  from unnest(array['shareClasses', 'shareholders', 'rounds', 'grants']) list;

  insert into public.sharewick_share_classes (
    company_id, name, class_type, authorized_shares, price_per_share, original_issue_price,
    liquidation_preference, seniority)
  select p_company_id, trim(i.name), coalesce(i.class_type, app.class_type_of(i.name)),
    coalesce(i.authorized_shares, 0), i.price_per_share,
    case when coalesce(i.class_type, app.class_type_of(i.name)) = 'preferred' then nullif(i.price_per_share, 0) end,
    coalesce(i.liquidation_preference, 1), coalesce(i.seniority, 0)
  from (
    select distinct on (app.name_key(r.name)) r.*, n
    from jsonb_array_elements(app.list(p_payload -> 'shareClasses')) with ordinality e (item, n),
      jsonb_populate_record(null::public.sharewick_share_classes, e.item) r
    where (item ->> 'duplicate')::boolean is not true
    order by app.name_key(r.name), n
  ) i
  where not exists (select from public.sharewick_share_classes c
    where c.company_id = p_company_id and app.name_key(c.name) = app.name_key(i.name))
  order by i.n;
  get diagnostics v_inserted = row_count;

  -- Classes that only the holders name.
  insert into public.sharewick_share_classes (company_id, name, class_type)
  select p_company_id, i.name, app.class_type_of(i.name)
  from (
    select distinct on (app.name_key(item ->> 'share_class_name')) trim(item ->> 'share_class_name') as name
    from jsonb_array_elements(app.list(p_payload -> 'shareholders')) item
    where trim(item ->> 'share_class_name') <> ''
  ) i
  where not exists (select from public.sharewick_share_classes c
    where c.company_id = p_company_id and app.name_key(c.name) = app.name_key(i.name));
  get diagnostics v_classes = row_count;

  with classes as (
    select distinct on (app.name_key(name)) app.name_key(name) as key, id
    from public.sharewick_share_classes where company_id = p_company_id
    order by app.name_key(name), archived_at nulls first, created_at, id
  ), given as (
    select e.n, e.item, h.name, h.type, h.shares, h.invested_amount, h.notes, nullif(trim(h.email), '') as email,
      app.name_key(h.name) as name_key, coalesce(lower(trim(h.email)), '') as email_key,
      coalesce(h.share_class_id, c.id, v_none) as class_id,
      -- The same line twice; two lines with different shares are two holdings.
      row_number() over (partition by app.name_key(h.name), lower(trim(h.email)), coalesce(h.share_class_id, c.id),
        h.shares, h.invested_amount order by e.n) as copy
    from jsonb_array_elements(app.list(p_payload -> 'shareholders')) with ordinality e (item, n)
    cross join lateral jsonb_populate_record(null::public.sharewick_shareholders, e.item) h
    left join classes c on c.key = app.name_key(e.item ->> 'share_class_name')
  ), known as (
    select app.name_key(name) as name_key, coalesce(lower(trim(email)), '') as email_key,
      coalesce(share_class_id, v_none) as class_id
    from public.sharewick_shareholders where company_id = p_company_id and archived_at is null
  ), by_email as (
    select distinct email_key, class_id from known where email_key <> ''
  ), by_name as (
    select name_key, class_id, bool_or(email_key = '') as lacks_email from known group by name_key, class_id
  )
  insert into public.sharewick_shareholders (
    company_id, name, email, type, shares, share_class_id, invested_amount, notes)
  select p_company_id, trim(g.name), g.email, coalesce(g.type, 'entity'), coalesce(g.shares, 0),
    nullif(g.class_id, v_none), g.invested_amount,
    case when g.item ? 'notes' then g.notes else 'Imported from ' || v_source end
  from given g
  left join by_email m on m.email_key = g.email_key and m.class_id = g.class_id
  left join by_name w on w.name_key = g.name_key and w.class_id = g.class_id
  where not coalesce((g.item ->> 'duplicate')::boolean, g.copy > 1 or m.email_key is not null
    or w.name_key is not null and (w.lacks_email or g.email_key = ''))
  order by g.n;
  get diagnostics v_count = row_count;
  v_inserted := v_inserted + v_count;

  -- Without a price, a preferred class would pay its investors as common holders. Where the file names
  -- none, it is what the largest of them paid.
  update public.sharewick_share_classes c set price_per_share = p.price, original_issue_price = p.price
  from (
    select distinct on (share_class_id) share_class_id, trim_scale(round(invested_amount / shares, 8)) as price
    from public.sharewick_shareholders
    where company_id = p_company_id and archived_at is null and shares > 0 and invested_amount > 0
    order by share_class_id, invested_amount desc, id
  ) p
  where c.id = p.share_class_id and c.created_at = now() and c.class_type = 'preferred'
    and coalesce(c.original_issue_price, c.price_per_share, 0) = 0;

  insert into public.sharewick_funding_rounds (
    company_id, name, status, round_date, raised_amount, pre_money_valuation, post_money_valuation,
    price_per_share, shares_issued, lead_investor)
  select p_company_id, trim(i.name), case when i.round_date > current_date then 'open' else 'closed' end,
    i.round_date, coalesce(i.raised_amount, 0), coalesce(i.pre_money_valuation, 0),
    coalesce(i.post_money_valuation, 0), coalesce(i.price_per_share, 0), coalesce(i.shares_issued, 0), i.lead_investor
  from (
    select distinct on (app.name_key(r.name)) r.*, n
    from jsonb_array_elements(app.list(p_payload -> 'rounds')) with ordinality e (item, n),
      jsonb_populate_record(null::public.sharewick_funding_rounds, e.item) r
    where (item ->> 'duplicate')::boolean is not true
    order by app.name_key(r.name), n
  ) i
  where not exists (select from public.sharewick_funding_rounds r
    where r.company_id = p_company_id and app.name_key(r.name) = app.name_key(i.name))
  order by i.n;
  get diagnostics v_count = row_count;
  v_inserted := v_inserted + v_count;

  -- A person may get two grants on one day, so equal grants of one file are all added; those that the
  -- company has are counted off against them.
  with holders as (
    select id, app.name_key(name) as name_key, coalesce(lower(trim(email)), '') as email_key, created_at
    from public.sharewick_shareholders where company_id = p_company_id and archived_at is null
  ), by_email as (
    select distinct on (email_key) * from holders where email_key <> '' order by email_key, created_at, id
  ), by_name as (
    select distinct on (name_key) * from holders order by name_key, created_at, id
  ), given as (
    select e.n, g.*, app.name_key(g.recipient_name) as name_key, coalesce(lower(trim(g.recipient_email)), '') as email_key,
      row_number() over (partition by app.name_key(g.recipient_name), g.grant_date, g.shares_granted, g.strike_price
        order by e.n) as copy
    from jsonb_array_elements(app.list(p_payload -> 'grants')) with ordinality e (item, n),
      jsonb_populate_record(null::public.sharewick_option_grants, e.item) g
  ), known as (
    select app.name_key(recipient_name) as name_key, grant_date, shares_granted, strike_price, count(*) as copies
    from public.sharewick_option_grants where company_id = p_company_id and archived_at is null
    group by 1, 2, 3, 4
  )
  insert into public.sharewick_option_grants (
    company_id, shareholder_id, recipient_name, recipient_email, grant_date, grant_type, status, shares_granted,
    shares_vested, shares_exercised, strike_price, current_fmv, vesting_start_date, vesting_period_months,
    cliff_months, vesting_schedule, notes)
  select p_company_id, coalesce(m.id, w.id), trim(g.recipient_name), nullif(trim(g.recipient_email), ''),
    coalesce(g.grant_date, current_date), g.grant_type,
    case when g.shares_exercised >= g.shares_granted then 'exercised'
      when g.shares_vested >= g.shares_granted then 'fully_vested' else 'vesting' end,
    g.shares_granted, coalesce(g.shares_vested, 0), coalesce(g.shares_exercised, 0), coalesce(g.strike_price, 0),
    nullif(g.current_fmv, 0), coalesce(g.vesting_start_date, g.grant_date, current_date), g.vesting_period_months,
    g.cliff_months, coalesce(g.vesting_schedule, 'monthly'), 'Imported from ' || v_source
  from given g
  left join by_email m on m.email_key = g.email_key
  left join by_name w on w.name_key = g.name_key and (w.email_key = '' or g.email_key = '')
  left join known k on k.name_key = g.name_key and k.grant_date = g.grant_date
    and k.shares_granted = g.shares_granted and k.strike_price = coalesce(g.strike_price, 0)
  where g.copy > coalesce(k.copies, 0)
  order by g.n;
  get diagnostics v_count = row_count;
  v_inserted := v_inserted + v_count;
  if v_count > 0 then
    perform app.tie_to_staff(array_agg(id)) from public.sharewick_option_grants
    where company_id = p_company_id and created_at = now();
  end if;

  return jsonb_build_object('inserted', v_inserted + v_classes, 'skipped', v_given - v_inserted);
end $$;

select app.offer('public.sharewick_import_records(uuid,jsonb)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

-- What equity was told is no change of the grant either, and nobody made these.
drop trigger log_changed on public.sharewick_option_grants;
create trigger log_changed after update or delete on public.sharewick_option_grants
  for each row execute function app.log_changed('grant', 'recipient_name', '{measured_with,hr_last_day}');
alter table public.sharewick_option_grants disable trigger user;
update public.sharewick_option_grants set hr_last_day = termination_date
where termination_date = app.service_ends(shareholder_id, grant_date);
alter table public.sharewick_option_grants enable trigger user;

create trigger end_with_service before insert or update of shareholder_id, grant_date on public.sharewick_option_grants
  for each row execute function app.end_with_service();
drop trigger tell_equity on public.crewden_employees;
create trigger tell_equity
  after insert or update of employment_status, termination_date, leaves_as, hire_date, sharewick_shareholder_id
  on public.crewden_employees for each row execute function app.tell_equity_of_people();

-- Grants of people who work here follow HR from now on.
select app.tie_to_staff(array_agg(o.id))
from public.sharewick_option_grants o
join public.sharewick_companies c on c.id = o.company_id
join public.crewden_employees e on e.workspace_id = c.workspace_id
  and trim(e.email) <> '' and lower(trim(e.email)) = lower(trim(o.recipient_email))
where e.employment_status not in ('terminated', 'resigned') and o.archived_at is null
  and o.status not in ('cancelled', 'canceled', 'declined', 'expired')
having count(*) > 0;
