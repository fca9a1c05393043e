-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function pactora_import(uuid,jsonb);

create or replace function app.offerly_company(p_workspace_id uuid) returns text language sql stable security definer set search_path = '' as $$
  select coalesce(app.offerly_setting(p_workspace_id, 'page.company'), app.company_name(p_workspace_id), '')
$$;

create or replace function public.offerly_introduce(p_slug text) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', link ->> 'title', 'company', app.offerly_company((link ->> 'workspace_id')::uuid))
  from public.find_outside_link('offerly', p_slug) link
  where coalesce((link ->> 'expires_at')::timestamptz > now(), link is not null)
$$;

select app.offer('public.offerly_introduce(text)', 'service_role');

create or replace function public.offerly_open_page(p_link_id uuid, p_visitor text, p_session text default null, p_referrer text default null)
returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_link public.offerly_shared_links;
  v_view_id uuid;
begin
  select * into strict v_link from public.offerly_shared_links where id = p_link_id;
  if p_visitor <> '' and app.let_visitor('offerly ' || v_link.id, p_visitor) then
    insert into public.offerly_page_views (workspace_id, link_id, page, session_id, referrer)
    values (v_link.workspace_id, v_link.id, v_link.target, nullif(p_session, ''), nullif(p_referrer, '')) returning id into v_view_id;
    if not exists (select from public.offerly_page_views where link_id = v_link.id and id <> v_view_id) then
      perform app.happened(v_link, 'opened', array[v_link.created_by], '{"by": "A visitor", "notice": "Your link was opened for the first time"}');
    end if;
  end if;
  return jsonb_build_object(
    'title', v_link.title,
    'view', v_view_id,
    'company', app.offerly_company(v_link.workspace_id),
    'accent', app.offerly_setting(v_link.workspace_id, 'page.accent'),
    'footer', app.offerly_setting(v_link.workspace_id, 'page.footer'),
    'sections', (
      select coalesce(jsonb_agg(jsonb_build_object('id', id, 'title', published_title, 'body', published_body) order by position, id), '[]')
      from public.offerly_content_sections
      where workspace_id = v_link.workspace_id and page = v_link.target and status = 'published'
        and coalesce(publish_at <= now(), true) and coalesce(expire_at > now(), true)));
end $$;

select app.offer('public.offerly_open_page(uuid,text,text,text)', 'service_role');

create or replace function app.pactora_complete_contract() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  new.is_personal := new.is_personal or new.contract_type = 'employment';
  new.title := trim(new.title);
  if tg_op = 'INSERT' then
    new.contract_number := coalesce(nullif(trim(new.contract_number), ''), app.pactora_next_number(new.workspace_id));
    new.revision := 1;
    if new.renewal_notice_date is null then
      new.renewal_notice_date := new.expiration_date - new.notice_period_days;
    end if;
    return new;
  end if;
  -- Renewals, calendar and reminders go by the last day for notice, which moves with the term unless it is written itself.
  if new.renewal_notice_date is not distinct from old.renewal_notice_date then
    if new.notice_period_days is distinct from old.notice_period_days then
      new.renewal_notice_date := new.expiration_date - new.notice_period_days;
    elsif new.expiration_date is distinct from old.expiration_date then
      new.renewal_notice_date := app.next_notice(old, new.expiration_date);
    end if;
  end if;
  -- A corrected end takes back what followed from the wrong one, or nobody would hear of the right one.
  if new.status = old.status and new.expiration_date is distinct from old.expiration_date and (
    new.status = 'expired' and coalesce(new.expiration_date >= app.workspace_day(new.workspace_id), true)
    or new.status = 'renewed' and new.expiration_date <= new.former_end)
  then
    new.status := 'active';
  end if;
  -- What people approve and sign: another number means another contract.
  new.revision := greatest(new.revision, old.revision) + (app.pactora_terms(new) is distinct from app.pactora_terms(old))::int;
  -- Where the former term ended matters until that day. It would be taken for the end of a later one.
  if new.status <> 'renewed' and new.former_end is not distinct from old.former_end then new.former_end := null; end if;
  new.updated_at := now();
  return new;
end $$;

create or replace function app.pactora_terms(p_contract public.pactora_contracts) returns jsonb language sql immutable set search_path = '' as $$
  select jsonb_build_array(p_contract.value, p_contract.currency, p_contract.effective_date, p_contract.expiration_date,
    p_contract.notice_period_days, p_contract.renewal_notice_date, p_contract.auto_renew, p_contract.renewal_terms, p_contract.jurisdiction, p_contract.governing_law)
$$;

create or replace function public.pactora_import(p_workspace_id uuid, p_rows jsonb) returns jsonb
language plpgsql set search_path = '' as $$
declare
  v_new jsonb;
  v_known jsonb;
  v_currency constant text := app.dealwright_currency(p_workspace_id);
  -- Of what comes at once the last is on top, as of what comes one after the other.
  v_ids constant uuid[] := array(select gen_random_uuid() as id from jsonb_array_elements(p_rows) order by 1 desc);
begin
  if jsonb_array_length(p_rows) > 500 then
    raise exception 'These are too many at once: at most 500 can be sent.' using errcode = 'PT413', detail = 'too_many';
  end if;
  perform set_config('app.is_quiet', 'on', true);
  -- By its place in the file whether a row says what stands here. Of what it leaves open it says nothing.
  select coalesce(jsonb_object_agg(n, agrees), '{}') into v_known from (
    select n, bool_or(not exists (
      select from jsonb_each(r) f where f.value not in ('null', 'false') and f.value is distinct from to_jsonb(c) -> f.key and f.key in (
        'title', 'counterparty', 'value', 'currency', 'effective_date', 'expiration_date', 'notice_period_days', 'renewal_notice_date', 'auto_renew'))) as agrees
    from jsonb_array_elements(p_rows) with ordinality e (r, n)
    cross join lateral (select (c.counterparty, c.effective_date, c.expiration_date, c.value, c.currency) is not distinct from
        (r ->> 'counterparty', (r ->> 'effective_date')::date, (r ->> 'expiration_date')::date, (r ->> 'value')::numeric, coalesce(r ->> 'currency', v_currency)) as is_same, c.*
      from public.pactora_contracts c where c.workspace_id = p_workspace_id
        and (c.title = r ->> 'title' or c.contract_number = r ->> 'contract_number')) c
    -- A number is given once, but for annexes: with another title it is the same contract where all else is.
    where case when r ->> 'contract_number' <> '' then c.contract_number = r ->> 'contract_number'
        and (c.title = r ->> 'title' or is_same and c.effective_date is not null)
      else is_same and c.title = r ->> 'title' end
    group by n) k;
  select jsonb_agg(r || jsonb_build_object('workspace_id', p_workspace_id, 'id', v_ids[n], 'parties', case
      when r ->> 'counterparty' is null then '[]'
      else jsonb_build_array(jsonb_build_object('name', r ->> 'counterparty', 'company', r ->> 'counterparty', 'email', r ->> 'email')) end)
    -- Lists keep what is over as active. It would count as in force until the next morning.
    || case when r ->> 'status' = 'active' and r ->> 'auto_renew' is distinct from 'true'
      and (r ->> 'expiration_date')::date < app.workspace_day(p_workspace_id) then '{"status": "expired"}' else '{}' end::jsonb order by n) into v_new
  from jsonb_array_elements(p_rows) with ordinality e (r, n) where not v_known ? n::text;
  if v_new is not null then perform app.pactora_add_contracts(v_new); end if;
  perform set_config('app.is_quiet', '', true);
  return jsonb_build_object('added', coalesce(jsonb_array_length(v_new), 0), 'differing', (
    select coalesce(jsonb_agg(p_rows -> (key::int - 1) -> 'title' order by key::int), '[]') from jsonb_each(v_known) where value = 'false'));
end $$;

select app.offer('public.pactora_import(uuid,jsonb)', 'authenticated');

create or replace function app.pactora_tell_of_obligation() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v public.pactora_contracts;
  v_new constant public.pactora_obligations := case when tg_op <> 'DELETE' then new end;
  v_old constant public.pactora_obligations := case when tg_op <> 'INSERT' then old end;
begin
  select * into v from public.pactora_contracts where id = coalesce(new.contract_id, old.contract_id);
  if v.id is null then return null; end if;
  if tg_op = 'DELETE' then
    perform app.happened(v, 'obligation_removed', '{}', jsonb_build_object('message', old.title));
  elsif tg_op = 'INSERT' or new.status <> old.status then
    perform app.happened(v, 'obligation_' || case when tg_op = 'INSERT' then 'added' else new.status end, '{}', jsonb_build_object('message', new.title));
  elsif (new.title, new.due_date) is distinct from (old.title, old.due_date) then
    perform app.happened(v, 'obligation_changed', '{}', jsonb_build_object('message', concat_ws(' → ',
      concat_ws(', ', old.title, app.written_day(old.due_date)), concat_ws(', ', new.title, app.written_day(new.due_date)))));
  end if;
  if v_new.owner_id is distinct from v_old.owner_id and v_new.owner_id is not null then
    perform app.notify(v, 'obligation_given', array[v_new.owner_id], jsonb_build_object(
      'notice', format('“%s” is yours to see to', v_new.title), 'message', v.title, 'place', format('contracts/%s/obligations', v.id)));
  end if;
  return null;
end $$;

create or replace function app.next_notice(p_contract public.pactora_contracts, p_end date) returns date language sql immutable set search_path = '' as $$
  select case
    when notice is null or ends is null or ends - notice = p_contract.notice_period_days then p_end - p_contract.notice_period_days
    when ends + 1 + months = p_end + 1 then (notice + 1 + months)::date - 1
    else p_end - (ends - notice) end
  from (select p_contract.renewal_notice_date as notice, p_contract.expiration_date as ends, make_interval(months => (
    12 * (extract(year from p_end + 1) - extract(year from p_contract.expiration_date + 1))
    + extract(month from p_end + 1) - extract(month from p_contract.expiration_date + 1))::int) as months) m
$$;

create or replace function app.pactora_renew(p_contract public.pactora_contracts, p_end date) returns void
language sql security definer set search_path = '' as $$
  update public.pactora_contracts c set expiration_date = p_end, renewal_notice_date = app.next_notice(c, p_end), former_end = running.last_day,
    status = case when running.last_day >= app.workspace_day(c.workspace_id) then 'renewed' else 'active' end
  from (select coalesce(case p_contract.status when 'renewed' then p_contract.former_end end, p_contract.expiration_date) as last_day) running
  where id = p_contract.id
$$;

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
set check_function_bodies = on;
-- End of the functions.

-- Also of another title or day.
drop trigger tell on public.pactora_obligations;
create trigger tell after insert or delete or update of status, owner_id, title, due_date on public.pactora_obligations
  for each row execute function app.pactora_tell_of_obligation();

-- The last day for notice is a term like the others, since it may be agreed on by itself.
drop trigger refresh_text on public.pactora_contracts;
create trigger refresh_text after update on public.pactora_contracts for each row
  when ((old.title, old.contract_number, old.value, old.currency, old.effective_date, old.expiration_date, old.notice_period_days, old.renewal_notice_date,
      old.renewal_terms, old.jurisdiction, old.governing_law, old.is_personal, old.status, old.agreement_id)
    is distinct from (new.title, new.contract_number, new.value, new.currency, new.effective_date, new.expiration_date, new.notice_period_days,
      new.renewal_notice_date, new.renewal_terms, new.jurisdiction, new.governing_law, new.is_personal, new.status, new.agreement_id))
  execute function app.pactora_refresh_text();
drop trigger guard_terms on public.pactora_contracts;
create trigger guard_terms before update on public.pactora_contracts for each row
  when (current_user = 'authenticated' and old.status = 'pending_signature'
    and (old.value, old.currency, old.effective_date, old.expiration_date, old.notice_period_days, old.renewal_notice_date, old.auto_renew,
        old.renewal_terms, old.jurisdiction, old.governing_law)
      is distinct from (new.value, new.currency, new.effective_date, new.expiration_date, new.notice_period_days, new.renewal_notice_date,
        new.auto_renew, new.renewal_terms, new.jurisdiction, new.governing_law))
  execute function app.pactora_guard_terms();
