-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.capitra_open_room(p_link_id uuid) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v public.capitra_room_links;
  v_round public.capitra_rounds;
  v_reader public.capitra_investors;
begin
  select * into strict v from public.capitra_room_links where id = p_link_id;
  v_reader := app.capitra_reader(v);
  if v_reader.id is null then raise exception 'This data room is closed.' using errcode = 'PT410'; end if;
  select * into strict v_round from public.capitra_rounds where id = v.round_id;
  update public.capitra_room_links set opened_at = coalesce(opened_at, now()) where id = v.id;
  return jsonb_build_object(
    'company', coalesce(nullif(v_round.details ->> 'company', ''), (select name from public.workspaces where id = v.workspace_id)),
    'round', v_round.name,
    'reader', v_reader.name,
    'documents', (
      select coalesce(jsonb_agg(jsonb_build_object('id', d.id, 'name', d.name, 'category', d.category, 'size', d.file_size,
        'updated', d.updated_at, 'access', d.access, 'is_open', app.capitra_may_open(v, d),
        -- Refused ones, too: to ask once more would reach nobody.
        'is_asked', exists (select from public.capitra_room_requests where document_id = d.id and investor_id = v.investor_id))
        order by d.category, d.name, d.id), '[]')
      from app.capitra_room_documents(v) d));
end $$;

select app.offer('public.capitra_open_room(uuid)', 'service_role');

create or replace function public.capitra_open_document(p_link_id uuid, p_document_id uuid, p_action text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_link public.capitra_room_links;
  v public.capitra_documents;
  v_investor public.capitra_investors;
  v_is_first boolean;
begin
  select * into strict v_link from public.capitra_room_links where id = p_link_id;
  select * into v from app.capitra_room_documents(v_link) d where d.id = p_document_id;
  if v.id is null or not app.capitra_may_open(v_link, v) then return null; end if;
  select * into strict v_investor from public.capitra_investors where id = v_link.investor_id;
  v_is_first := not exists (select from public.capitra_room_visits where document_id = v.id and investor_id = v_investor.id);
  -- Whoever loads a page again and again reads it once.
  if not exists (
    select from public.capitra_room_visits where document_id = v.id and investor_id = v_investor.id and action = p_action
      and created_at > now() - interval '10 minutes')
  then
    insert into public.capitra_room_visits (workspace_id, round_id, document_id, investor_id, link_id, action)
    values (v.workspace_id, v.round_id, v.id, v_investor.id, v_link.id, p_action);
  end if;
  if v_is_first then
    perform app.happened(v_investor, 'document_viewed', array[app.first_here(v.workspace_id, v_link.created_by)],
      jsonb_build_object('by', v_investor.name, 'notice', format('%s opened “%s”', v_investor.name, v.name), 'document', v.name));
  end if;
  return jsonb_build_object('path', v.workspace_id || '/capitra/' || v.file_key, 'file_name', v.file_name, 'file_type', v.file_type,
    'access', v.access, 'reader', v_investor.name, 'email', v_investor.email);
end $$;

select app.offer('public.capitra_open_document(uuid,uuid,text)', 'service_role');

create or replace function public.capitra_ask_for_document(p_link_id uuid, p_document_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_link public.capitra_room_links;
  v public.capitra_documents;
begin
  select * into strict v_link from public.capitra_room_links where id = p_link_id;
  select * into v from app.capitra_room_documents(v_link) d where d.id = p_document_id and d.access = 'request';
  if v.id is null then return; end if;
  -- A "no" stands until somebody changes it.
  insert into public.capitra_room_requests (workspace_id, round_id, document_id, investor_id)
  values (v.workspace_id, v.round_id, v.id, v_link.investor_id) on conflict (document_id, investor_id) do nothing;
  if found then
    perform app.notify(i, 'document_asked', array[app.first_here(v.workspace_id, v_link.created_by), v.created_by], jsonb_build_object(
      'notice', format('%s asks for “%s”', i.name, v.name), 'place', 'dataroom/access'))
    from public.capitra_investors i where i.id = v_link.investor_id;
  end if;
end $$;

select app.offer('public.capitra_ask_for_document(uuid,uuid)', 'service_role');

create or replace function app.capitra_told(p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_letter public.capitra_letters;
  v_investor public.capitra_investors;
  v_is_first boolean;
begin
  for v in
    select (e ->> 'id')::uuid as id, e ->> 'event' as event, e ->> 'error' as error, e ->> 'text' as text,
      least(coalesce((e ->> 'at')::timestamptz, now()), now()) as at
    from jsonb_array_elements(p_events) e
    -- Somebody on holiday has answered nothing.
    where not coalesce((e ->> 'is_automatic')::boolean and e ->> 'event' = 'replied', false)
  loop
    select * into v_letter from public.capitra_letters where id = v.id for update;
    continue when v_letter.id is null;
    v_is_first := case v.event when 'opened' then coalesce(v_letter.opens, 0) = 0 when 'replied' then coalesce(v_letter.replies, 0) = 0 end;
    update public.capitra_letters set
      status = case when v.event in ('sent', 'failed', 'uncertain', 'dropped', 'bounced') then v.event else status end,
      sent_at = case when v.event = 'sent' then v.at else sent_at end,
      error = coalesce(v.error, error),
      opens = case v.event when 'opened' then coalesce(opens, 0) + 1 else opens end,
      clicks = case v.event when 'clicked' then coalesce(clicks, 0) + 1 else clicks end,
      replies = case v.event when 'replied' then coalesce(replies, 0) + 1 else replies end,
      opened_at = case v.event when 'opened' then coalesce(opened_at, v.at) else opened_at end,
      replied_at = case v.event when 'replied' then coalesce(replied_at, v.at) else replied_at end
    where id = v.id;
    select * into v_investor from public.capitra_investors where id = v_letter.investor_id and deleted_at is null;
    continue when v_investor.id is null;
    if v.event = 'replied' then
      insert into public.capitra_activities (workspace_id, round_id, investor_id, type, title, summary, date, details)
      values (v_letter.workspace_id, v_letter.round_id, v_letter.investor_id, 'email_received', left('Answered: ' || v_letter.subject, 1000),
        left(coalesce(v.text, ''), 50000),
        (v.at at time zone app.workspace_zone(v_letter.workspace_id))::date, jsonb_build_object('letter', v.id));
    end if;
    if v.event in ('replied', 'bounced', 'left', 'complained') then perform app.capitra_end_runs(v_investor.id); end if;
    if v_is_first then
      perform app.happened(v_investor, case v.event when 'opened' then 'email_opened' else 'email_replied' end,
        case v.event when 'replied' then array[app.first_here(v_letter.workspace_id, v_letter.sent_by)] end,
        jsonb_build_object('by', v_investor.name, 'notice', v_investor.name || ' answered', 'message', v_letter.subject));
    elsif v.event in ('failed', 'uncertain', 'dropped', 'bounced') then
      perform app.notify(v_investor, 'email_failed', array[app.first_here(v_letter.workspace_id, v_letter.sent_by)], jsonb_build_object('severity', 'warning',
        'notice', format('Your letter to %s did not arrive', v_investor.name), 'message', v_letter.subject));
    end if;
  end loop;
end $$;

create or replace function public.capitra_morning(p_workspace_id uuid, p_since date) returns table (user_id uuid, digest jsonb)
language plpgsql set search_path = '' as $$
declare v_today constant date := app.workspace_day(p_workspace_id);
begin
  delete from public.capitra_activities a using public.capitra_investors i
  where i.workspace_id = p_workspace_id and i.deleted_at < now() - interval '30 days' and a.investor_id = i.id;
  delete from public.capitra_investors i where workspace_id = p_workspace_id and (deleted_at < now() - interval '30 days'
    or exists (select from public.capitra_rounds r where r.id = i.round_id and r.deleted_at < now() - interval '30 days'));
  delete from public.capitra_rounds where workspace_id = p_workspace_id and deleted_at < now() - interval '30 days';
  perform app.start_day_rules('capitra', p_workspace_id, 'days_since_contact', 'last_contact_date', p_since, v_today);
  return query
    select m.user_id, app.capitra_digest(p_workspace_id, m.user_id, v_today, p.digest)
    from public.workspace_members m
    left join public.capitra_preferences p on p.workspace_id = m.workspace_id and p.user_id = m.user_id
    where m.workspace_id = p_workspace_id and app.role_rank(m.role) >= app.role_rank('editor')
      and (coalesce(p.digest, 'daily') = 'daily' or p.digest = 'weekly' and extract(isodow from v_today) = 1);
end $$;

select app.offer('public.capitra_morning(uuid,date)', 'service_role');

create or replace function public.capitra_tell_of_letter(p_investor_id uuid, p_author_id uuid, p_reason text) returns void
language sql security definer set search_path = '' as $$
  select app.notify(i, 'email_failed', array[app.first_here(i.workspace_id, p_author_id)], jsonb_build_object('severity', 'warning',
    'notice', format('The letter to %s was not sent', i.name), 'message', p_reason))
  from public.capitra_investors i where i.id = p_investor_id
$$;

select app.offer('public.capitra_tell_of_letter(uuid,uuid,text)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
