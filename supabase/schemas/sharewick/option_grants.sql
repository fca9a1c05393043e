create or replace function app.is_my_grant(p_grant public.sharewick_option_grants) returns boolean
language sql stable security definer set search_path = '' as $$
  select coalesce(lower(trim(p_grant.recipient_email)) = app.my_email(), false) or exists (
    select from public.sharewick_shareholders where id = p_grant.shareholder_id and lower(trim(email)) = app.my_email())
$$;

-- Nobody writes what they are granted themselves, and nobody takes an offer for the person it was made to. Admins
-- record what was agreed on paper. The first records of a company have a history.
create or replace function app.guard_grant() returns trigger language plpgsql set search_path = '' as $$
begin
  if coalesce(new.company_id, old.company_id) = any (app.my_managed_companies())
    or app.is_new_company(coalesce(new.company_id, old.company_id))
  then return coalesce(new, old); end if;
  if tg_op <> 'INSERT' and app.is_my_grant(old) or tg_op <> 'DELETE' and app.is_my_grant(new) then
    raise exception 'Nobody writes their own grants. Ask a workspace admin.' using errcode = '42501';
  elsif tg_op <> 'DELETE' and new.status is distinct from old.status and (new.status = 'accepted'
    or old.status = 'offered' and new.status in ('vesting', 'fully_vested', 'exercised'))
  then
    raise exception '% accepts this grant on the page of the offer. Only workspace admins can record it by hand.',
      new.recipient_name using errcode = '42501';
  end if;
  return coalesce(new, old);
end $$;

-- Whoever takes an offer to one of the running states has accepted it.
create or replace function app.note_acceptance() returns trigger language plpgsql set search_path = '' as $$
begin
  if old.status = 'offered' and new.accepted_at is null
    and new.status in ('accepted', 'vesting', 'fully_vested', 'exercised') then
    new.accepted_at := now();
  end if;
  return new;
end $$;

-- Records offers that were accepted on paper, on the day on which that was. Answers how many.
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

-- What vests on days of its own, the earliest first.
create or replace function app.early_vests(p_grant_id uuid) returns jsonb
language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_object('day', vest_date, 'shares', shares) order by vest_date, id), '[]')
  from public.sharewick_vesting_events where grant_id = p_grant_id
$$;

-- Grants carry their events, so that every figure counts them. Each is written once, however many come together.
create or replace function app.note_vesting_events() returns trigger language plpgsql set search_path = '' as $$
declare v_grants uuid[];
begin
  if tg_op = 'INSERT' then
    select array_agg(distinct grant_id) into v_grants from after_change;
  elsif tg_op = 'DELETE' then
    select array_agg(distinct grant_id) into v_grants from before_change;
  else
    select array_agg(distinct id) into v_grants
    from (select grant_id from after_change union select grant_id from before_change) g (id);
  end if;
  update public.sharewick_option_grants set early_vests = app.early_vests(id) where id = any (v_grants);
  return null;
end $$;

-- Ends the vesting of all of a person's grants on their last day, or of none; without a day it goes
-- on. The event by which the staff records told of the leaving is settled with it. What had been let vest early may
-- stay theirs: then it vests on the last day.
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

-- The last day of whoever holds a grant, as HR has it: of the time here in which the grant was given. "infinity" while that
-- goes on, and null where HR knows nobody. People have a row for each class and company that they hold; equity knows them
-- by their address there.
create or replace function app.service_ends(p_holder_id uuid, p_grant_date date) returns date
language sql stable security definer set search_path = '' as $$
  select coalesce(app.last_day_here(e.id, p_grant_date),
    case when e.employment_status in ('terminated', 'resigned') and e.termination_date is null then app.people_day(e.workspace_id) end,
    'infinity')
  from public.sharewick_shareholders h
  join public.sharewick_companies c on c.id = h.company_id
  join public.crewden_employees e on e.workspace_id = c.workspace_id
  join public.sharewick_shareholders l on l.id = e.sharewick_shareholder_id
  join public.sharewick_companies lc on lc.id = l.company_id and lc.workspace_id = c.workspace_id
  where h.id = p_holder_id and (l.id = h.id or trim(l.email) <> '' and lower(trim(l.email)) = lower(trim(h.email)))
  order by l.id = h.id desc, e.id limit 1
$$;

-- On earlier days a grant or warrant was outstanding that somebody has closed since.
create or replace function app.note_closing() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_closed constant text[] := '{cancelled,canceled,declined,expired}';
begin
  if new.status <> all (v_closed) then
    new.closed_on := null;
  elsif old.status <> all (v_closed) then
    new.closed_on := (select app.people_day(workspace_id) from public.sharewick_companies where id = new.company_id);
  end if;
  return new;
end $$;

-- Vesting ends with the last day that HR enters, is taken back with it, and follows its corrections. A day that equity
-- has entered itself stays, and so does one whose record HR has deleted since.
create or replace function app.end_with_service() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_known constant date := app.service_ends(new.shareholder_id, new.grant_date);
  v_last_day constant date := nullif(v_known, 'infinity');
begin
  -- A copy from elsewhere has days that nobody here has entered.
  if tg_op = 'INSERT' then new.hr_last_day := null; end if;
  if v_known is null then return new; end if;
  -- What was declined or cancelled while they worked here had ended before, and cost nothing.
  if new.hr_last_day is null and new.status = any ('{cancelled,canceled,declined,expired}') then return new; end if;
  if tg_op = 'UPDATE' and new.termination_date is distinct from old.termination_date then
    if new.termination_date = v_last_day then new.hr_last_day := v_last_day; end if;
    return new;
  end if;
  if new.termination_date is not distinct from new.hr_last_day or new.termination_date = v_last_day then
    new.termination_date := v_last_day;
    new.hr_last_day := v_last_day;
  end if;
  return new;
end $$;

-- Ties grants to whoever holds them, and staff among these to their employee record: the person named, or else whoever
-- has the address that the grant was made out to. Staff without shares become holders. A new hire's grant is no longer
-- to be thought of.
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

-- Somebody may be granted options before HR knows them, or under an address that is put right later. Whoever looks after
-- equity ties them then, or once they have seen the notice of somebody whom HR has hired; HR alone ties nobody.
create or replace function app.tie_granted(p_employee_id uuid) returns void language plpgsql set search_path = '' as $$
declare v_grants constant uuid[] := array(
  select g.id from public.crewden_employees e join public.sharewick_companies c on c.workspace_id = e.workspace_id
  join public.sharewick_option_grants g on g.company_id = c.id and lower(trim(g.recipient_email)) = lower(trim(e.email))
  where e.id = p_employee_id and trim(e.email) <> '' and c.id = any ((select app.my_companies('people', true))::uuid[]));
begin
  if v_grants <> '{}' then perform app.tie_to_staff(v_grants, p_employee_id); end if;
end $$;

create or replace function app.tie_granted_person() returns trigger language plpgsql set search_path = '' as $$
begin
  perform app.tie_granted(new.id);
  return null;
end $$;

create or replace function app.tie_noticed_person() returns trigger language plpgsql set search_path = '' as $$
begin
  perform app.tie_granted(new.employee_id);
  return null;
end $$;

create or replace function app.tie_corrected_grant() returns trigger language plpgsql set search_path = '' as $$
begin
  perform app.tie_to_staff(array[new.id]);
  return null;
end $$;

-- Adds grants, all or none. One may name the employee whom it is for, and an id of its own.
create or replace function public.sharewick_add_grants(p_company_id uuid, p_grants jsonb) returns setof public.sharewick_option_grants
language plpgsql set search_path = '' as $$
declare
  v_grant jsonb;
  v_id uuid;
  v_ids uuid[] := '{}';
begin
  for v_grant in select * from jsonb_array_elements(p_grants) loop
    v_id := coalesce(app.as_id(v_grant ->> 'id'), gen_random_uuid());
    perform app.write_rows('public.sharewick_option_grants', p_company_id,
      jsonb_build_array(v_grant - 'employee_id' || jsonb_build_object('id', v_id)));
    perform app.tie_to_staff(array[v_id], (v_grant ->> 'employee_id')::uuid);
    v_ids := v_ids || v_id;
  end loop;
  return query select * from public.sharewick_option_grants where id = any (v_ids);
end $$;
select app.offer('public.sharewick_add_grants(uuid,jsonb)', 'authenticated');

-- Someone who holds only options is no holder on record yet. They become one without shares, to whom
-- their grants and their employee record lead.
create or replace function public.sharewick_link_option_holder(p_employee_id uuid, p_grant_ids uuid[]) returns uuid
language plpgsql set search_path = '' as $$
declare v_holder uuid;
begin
  insert into public.sharewick_shareholders (company_id, name, email, type)
  select company_id, recipient_name, recipient_email, 'employee' from public.sharewick_option_grants
  where id = any (p_grant_ids) order by grant_date desc, id limit 1
  returning id into v_holder;
  update public.sharewick_option_grants set shareholder_id = v_holder
  where id = any (p_grant_ids) and shareholder_id is null;
  update public.crewden_employees set sharewick_shareholder_id = v_holder where id = p_employee_id;
  if v_holder is null or not found then
    raise exception 'This person or their grants are gone, or are not yours to change.' using errcode = '42501';
  end if;
  return v_holder;
end $$;
select app.offer('public.sharewick_link_option_holder(uuid,uuid[])', 'authenticated');

-- Writes what the recipient decided, unless the grant has changed since it was read, and tells the
-- company. False when it has.
create or replace function public.sharewick_decide_offer(
  p_grant_id uuid, p_read_at timestamptz, p_status text, p_reason text default null
) returns boolean language plpgsql security definer set search_path = '' as $$
declare v_grant public.sharewick_option_grants;
begin
  if p_status not in ('accepted', 'declined') then
    raise exception 'An offer is accepted or declined.' using errcode = '22023';
  end if;
  update public.sharewick_option_grants set status = p_status
  where id = p_grant_id and status = 'offered' and archived_at is null and updated_at = p_read_at
  returning * into v_grant;
  if v_grant.id is null then return false; end if;
  insert into public.sharewick_notifications
    (company_id, type, title, message, severity, related_entity_type, related_entity_id, action_url)
  values (
    v_grant.company_id, 'grant_' || p_status, v_grant.recipient_name || ' ' || p_status || ' the grant',
    coalesce(nullif(trim(p_reason), ''), 'Decided on the page of the offer.'),
    case p_status when 'accepted' then 'info' else 'warning' end, 'grant', v_grant.id, '#view=grants/options');
  return true;
end $$;
select app.offer('public.sharewick_decide_offer(uuid,timestamp with time zone,text,text)', 'service_role');

-- The open grants that hold another value than the valuation in use. A grant without any value is
-- left out: its cost would be worked out from today's value instead of the one on its own day.
create or replace function public.sharewick_preview_fmv(p_company_id uuid) returns table (
  grant_id uuid, recipient_name text, status text, shares_granted bigint, old_fmv numeric, new_fmv numeric
) language sql stable set search_path = '' as $$
  select g.id, g.recipient_name, g.status, g.shares_granted, coalesce(g.current_fmv, 0), v.fmv_per_share
  from public.sharewick_option_grants g, app.valuation_on(p_company_id, current_date) v
  where g.company_id = p_company_id and g.archived_at is null
    and g.status not in ('cancelled', 'canceled', 'declined', 'expired', 'exercised')
    and coalesce(g.current_fmv, 0) <> v.fmv_per_share
    and coalesce(nullif(g.grant_date_fmv, 0), g.current_fmv, 0) > 0
  order by g.recipient_name, g.id
$$;
select app.offer('public.sharewick_preview_fmv(uuid)', 'authenticated');

-- What DocuSign answered of its envelopes, each with "envelopeId", "status" and perhaps
-- "completedDateTime". A document is executed once all have signed the envelope that it was sent with
-- last, unless someone has given it another status meanwhile.
create or replace function public.sharewick_note_docusign(p_envelopes jsonb) returns void
language sql security definer set search_path = '' as $$
  with answered as (
    select e."envelopeId" as envelope_id, e.status, e."completedDateTime" as completed_at
    from jsonb_to_recordset(p_envelopes) as e ("envelopeId" text, status text, "completedDateTime" timestamptz)
  ), noted as (
    update public.sharewick_docusign_envelopes e
    set status = a.status, completed_at = a.completed_at
    from answered a
    where a.envelope_id = e.envelope_id and a.status is distinct from e.status
    returning e.document_id, e.envelope_id, e.status, e.completed_at
  )
  update public.sharewick_documents d
  set status = 'executed', executed_date = (coalesce(n.completed_at, now()) at time zone 'utc')::date
  from noted n
  where d.id = n.document_id and n.status = 'completed' and d.status = 'pending_signature'
    and d.tags @> array['esign:docusign:' || n.envelope_id]
$$;
select app.offer('public.sharewick_note_docusign(jsonb)', 'service_role');
