-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.postara_health(p_account_id uuid) returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.postara_require(p_account_id, 'own');
  return (select jsonb_build_object('threads', count(*), 'unread', count(*) filter (where not is_read), 'unlabeled', count(*) filter (where labels = '{}'),
      'starred', count(*) filter (where is_starred), 'stale', count(*) filter (where not is_read and last_message_at < now() - interval '30 days'))
    from public.postara_threads where account_id = p_account_id and not (is_archived or is_trashed or is_junk or is_snoozed))
    || jsonb_build_object('hasMail', exists (select from public.postara_threads where account_id = p_account_id),
      'archived', (select count(*) from (
        select from public.postara_threads where account_id = p_account_id and is_archived and not (is_trashed or is_junk or is_snoozed) and has_received limit 10000) a),
      'scores', (select coalesce(jsonb_agg(jsonb_build_object('day', day, 'score', score) order by day), '[]')
        from public.postara_scores where account_id = p_account_id and day > current_date - 30));
end $$;

select app.offer('public.postara_health(uuid)', 'authenticated');

create or replace function public.postara_sender(p_account_id uuid, p_email text) returns jsonb language sql stable set search_path = '' as $$
  select jsonb_build_object('emailCount', count(*), 'firstSeen', min(sent_at), 'avgResponseHours', avg(hours) filter (where hours > 0 and hours < 168))
  from (
    select m.sent_at, extract(epoch from m.sent_at - (
      select max(b.sent_at) from public.postara_messages b where b.thread_id = m.thread_id and b.sent_at < m.sent_at)) / 3600 as hours
    from public.postara_messages m where account_id = p_account_id and from_email = p_email order by sent_at desc limit 1000
  ) m
$$;

select app.offer('public.postara_sender(uuid,text)', 'authenticated');

create or replace function public.postara_team(p_account_id uuid) returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.postara_require(p_account_id, 'own');
  return (
    with members as (
      select user_id, true as is_owner from public.postara_accounts where id = p_account_id
      union all select delegate_user_id, false from public.postara_delegates where account_id = p_account_id
    ), written as (
      select s.created_by, m.thread_id, m.sent_at, extract(epoch from m.sent_at - (
        select max(b.sent_at) from public.postara_messages b where b.thread_id = m.thread_id and not b.is_sent and b.sent_at < m.sent_at)) / 60 as minutes
      from public.postara_scheduled_sends s join public.postara_messages m on m.id = s.message_id
      where s.account_id = p_account_id and s.status = 'sent' and s.sent_at > now() - interval '90 days' and s.payload -> 'automatic' is null
    ), lasting as (
      select distinct on (w.thread_id) w.created_by, not (t.is_archived or t.is_trashed) as is_open
      from written w join public.postara_threads t on t.id = w.thread_id order by w.thread_id, w.sent_at desc
    )
    select coalesce(jsonb_agg(jsonb_build_object('id', m.user_id, 'name', coalesce(nullif(p.display_name, ''), p.email), 'email', p.email, 'isOwner', m.is_owner,
      'assigned', (select count(*) from lasting l where l.created_by = m.user_id and is_open),
      'completed', (select count(*) from lasting l where l.created_by = m.user_id and not is_open),
      'avgResponseMin', (select avg(minutes) from written w where w.created_by = m.user_id)) order by m.is_owner desc, p.display_name), '[]')
    from members m join public.profiles p on p.user_id = m.user_id);
end $$;

select app.offer('public.postara_team(uuid)', 'authenticated');

create or replace function public.postara_queue(
  p_account_id uuid, p_key text, p_letter jsonb, p_send_at timestamptz default now(), p_draft_id uuid default null, p_is_scheduled boolean default false
) returns public.postara_scheduled_sends language plpgsql security definer set search_path = '' as $$
declare
  v public.postara_scheduled_sends;
  v_is_own constant boolean := p_account_id = any (app.postara_mine('own'));
  v_file jsonb;
begin
  perform app.postara_require(p_account_id, 'send');
  if jsonb_array_length(app.list(p_letter -> 'to') || app.list(p_letter -> 'cc') || app.list(p_letter -> 'bcc')) not between 1 and 500 then
    raise exception 'A letter goes to one person at least, and to 500 at most.' using errcode = 'PT422';
  end if;
  -- Files are fetched by the server: only what the sender could open themselves.
  for v_file in select * from jsonb_array_elements(app.list(p_letter -> 'attachments')) loop
    if coalesce(v_file ->> 'path', '') not like auth.uid() || '/%' and not exists (
      select from public.postara_messages where id = app.as_id(v_file ->> 'message_id') and account_id = p_account_id and (v_is_own or not is_private))
    then
      raise exception 'One of the files isn''t yours to send.' using errcode = '42501';
    end if;
  end loop;
  if not v_is_own and exists (
    select from public.postara_messages where id = app.as_id(p_letter ->> 'reply_to_message_id') and is_private) then
    raise exception 'This mail isn''t yours to answer.' using errcode = '42501';
  end if;
  -- What is written on takes the place of what waits or could not leave. Had it left meanwhile, it would go out twice.
  if p_draft_id is not null and not exists (select from public.postara_scheduled_sends where account_id = p_account_id and idempotency_key = p_key) then
    perform from public.postara_accounts where id = p_account_id for no key update;
    update public.postara_scheduled_sends set status = 'cancelled', cancelled_at = now(), updated_at = now()
    where account_id = p_account_id and draft_id = p_draft_id and status in ('queued', 'failed') and (created_by = auth.uid() or v_is_own);
    select * into v from public.postara_scheduled_sends
    where account_id = p_account_id and draft_id = p_draft_id and status in ('sending', 'sent', 'uncertain') and (created_by = auth.uid() or v_is_own) limit 1;
    if v.id is not null then return v; end if;
  end if;
  insert into public.postara_scheduled_sends (account_id, idempotency_key, payload, send_at, draft_id, is_scheduled)
  values (p_account_id, p_key, p_letter - 'automatic' - 'passes_on', greatest(p_send_at, now()), p_draft_id, p_is_scheduled)
  on conflict (account_id, idempotency_key) do nothing returning * into v;
  if v.id is null then
    select * into v from public.postara_scheduled_sends where account_id = p_account_id and idempotency_key = p_key and (created_by = auth.uid() or v_is_own);
  else
    perform app.postara_plan_letters(p_account_id);
  end if;
  return v;
end $$;

select app.offer('public.postara_queue(uuid,text,jsonb,timestamp with time zone,uuid,boolean)', 'authenticated');

create or replace function public.postara_cancel_send(p_id uuid) returns boolean language plpgsql security definer set search_path = '' as $$
begin
  update public.postara_scheduled_sends set status = 'cancelled', cancelled_at = now(), updated_at = now()
  where id = (app.postara_send_of(p_id)).id and status in ('queued', 'failed', 'uncertain');
  return found;
end $$;

select app.offer('public.postara_cancel_send(uuid)', 'authenticated');

create or replace function public.postara_counts(p_account_id uuid, p_folder text default 'inbox') returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_filters jsonb;
  v_seen constant text := case when p_account_id = any (app.postara_mine('own')) then 'true' else 'not is_private' end;
  v_folders jsonb;
begin
  perform app.postara_require(p_account_id, 'read');
  -- Of the newest: nobody reads a number of six digits.
  execute format('select jsonb_build_object(''unread'', count(*) filter (where not is_read), ''starred'', count(*) filter (where is_starred),
    ''attachments'', count(*) filter (where has_files), ''replies'', count(*) filter (where message_count > 1), ''snoozed'', count(*) filter (where is_snoozed),
    ''important'', count(*) filter (where ai_priority in (''important'', ''urgent'')))
    from (select * from public.postara_threads where account_id = $1 and %s and %s order by listed_at desc limit 10000) t', app.postara_folder_sql(p_folder), v_seen)
  into v_filters using p_account_id;
  execute format('select jsonb_build_object(
    ''inbox'', (select count(*) from (select from public.postara_threads where account_id = $1 and not (is_archived or is_trashed or is_junk or is_snoozed) and not is_read and %1$s limit 10000) t),
    ''snoozed'', (select count(*) from public.postara_threads where account_id = $1 and is_snoozed and not is_trashed and %1$s),
    ''reminders'', (select count(*) from public.postara_threads where account_id = $1 and remind_at <= now() and %1$s))', v_seen)
  into v_folders using p_account_id;
  return jsonb_build_object('filters', v_filters, 'folders', v_folders || jsonb_build_object(
    -- One that was sent for later stands in the outbox.
    'drafts', (select count(*) from public.postara_drafts d where account_id = p_account_id and created_by = auth.uid() and not exists (
      select from public.postara_scheduled_sends s where s.account_id = p_account_id and s.draft_id = d.id and s.status in ('queued', 'sending'))),
    'outbox', (select count(*) from public.postara_scheduled_sends where account_id = p_account_id and status in ('failed', 'uncertain')
      and (created_by = auth.uid() or v_seen = 'true'))));
end $$;

select app.offer('public.postara_counts(uuid,text)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
