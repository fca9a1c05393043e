-- Does something to mails here, and notes what their provider has to be told.
create or replace function app.postara_apply(p_account_id uuid, p_ids uuid[], p_action text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_what constant text := case when p_action in ('mark_read', 'mark_unread') then 'read' when p_action in ('star', 'unstar') then 'starred' else 'box' end;
begin
  with wanted as (
    select id, case p_action when 'mark_read' then true when 'mark_unread' then false else is_read end as is_read,
      case p_action when 'star' then true when 'unstar' then false else is_starred end as is_starred,
      case when p_action = 'archive' and box = 'inbox' then 'archive'
        when p_action = 'unarchive' and box = 'archive' then 'inbox'
        when p_action = 'trash' then 'trash'
        when p_action = 'untrash' and box = 'trash' then coalesce(nullif(box_before, 'trash'), case when is_sent then 'sent' else 'inbox' end)
        when p_action = 'junk' and box <> 'sent' then 'junk'
        when p_action = 'not_junk' and box = 'junk' then 'inbox'
        else box end as box
    from public.postara_messages where id = any (p_ids) and account_id = p_account_id
  ), changed as (
    update public.postara_messages m set is_read = w.is_read, is_starred = w.is_starred, box = w.box,
      box_before = case when w.box <> m.box then m.box else m.box_before end
    from wanted w where w.id = m.id and (w.is_read, w.is_starred, w.box) <> (m.is_read, m.is_starred, m.box)
    returning m.id, m.account_id, case v_what when 'read' then m.is_read::text when 'starred' then m.is_starred::text else m.box end as wanted
  )
  insert into public.postara_changes (message_id, what, account_id, wanted) select id, v_what, account_id, wanted from changed
  on conflict (message_id, what) do update set wanted = excluded.wanted, tries = 0, changed_at = clock_timestamp();
  if not found then return; end if;
  perform app.postara_sum_up(array(select distinct thread_id from public.postara_messages where id = any (p_ids)));
  perform app.postara_look_at(p_account_id, now());
end $$;

-- The threads of a mailbox that the caller may change.
create or replace function app.postara_threads_for(p_account_id uuid, p_right text, p_ids uuid[]) returns uuid[]
language plpgsql set search_path = '' as $$
begin
  perform app.postara_require(p_account_id, p_right);
  perform from public.postara_accounts where id = p_account_id for no key update;
  return array(select id from public.postara_threads where account_id = p_account_id and id = any (p_ids)
    and (not is_private or p_account_id = any (app.postara_mine('own'))));
end $$;

-- Does something to threads: to the mails that somebody saw, each thread with the last of them, and not to one that came a
-- moment ago. What they did stands at once, and is carried to the provider after that.
create or replace function public.postara_act(p_account_id uuid, p_threads jsonb, p_action text, p_wake_at timestamptz default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_threads constant uuid[] := app.postara_threads_for(p_account_id, 'organize', array(select app.as_id(k) from jsonb_object_keys(p_threads) k));
  v_ids uuid[];
  v_back uuid[];
begin
  select coalesce(array_agg(m.id), '{}') into v_ids from public.postara_messages m join public.postara_threads t on t.id = m.thread_id
  where t.id = any (v_threads) and m.seq <= coalesce((p_threads ->> t.id::text)::bigint, t.last_seq)
    and (p_action in ('untrash', 'not_junk') or app.postara_shows(t.is_trashed, t.is_junk, m.box)) and case p_action
    when 'mark_unread' then m.seq = (
      select max(seq) from public.postara_messages where thread_id = t.id and not is_sent and app.postara_shows(t.is_trashed, t.is_junk, box))
    when 'star' then m.seq = t.last_seq
    -- Those that were taken out of the inbox; of one that never was there, the last.
    when 'unarchive' then m.box_before = 'inbox' or m.seq = (select max(seq) from public.postara_messages where thread_id = t.id and not is_sent)
    -- A letter that somebody sent stays among those that were sent.
    when 'trash' then not m.is_sent or not t.has_received
    when 'snooze' then m.box = 'inbox'
    else true end;
  if p_action in ('snooze', 'unsnooze', 'trash', 'unarchive') then
    with cancelled as (
      update public.postara_snoozes set status = 'cancelled' where thread_id = any (v_threads) and status = 'pending' returning message_ids
    ) select array_agg(id) into v_back from cancelled, unnest(message_ids) id;
    update public.postara_threads set is_snoozed = false, snooze_until = null where id = any (v_threads) and is_snoozed;
  end if;
  if p_action = 'snooze' then
    if p_wake_at is null or p_wake_at <= now() then raise exception 'Choose a time that is still to come.' using errcode = 'PT422'; end if;
    insert into public.postara_snoozes (account_id, thread_id, wake_at, message_ids)
    select p_account_id, t, p_wake_at, array(select id from public.postara_messages where thread_id = t and id = any (v_ids || v_back)) from unnest(v_threads) t;
    perform app.postara_apply(p_account_id, v_ids, 'archive');
    update public.postara_threads set is_snoozed = true, snooze_until = p_wake_at where id = any (v_threads);
    perform app.wake_work('postara-wake', p_wake_at);
  elsif p_action = 'unsnooze' then
    perform app.postara_apply(p_account_id, v_back, 'unarchive');
  elsif p_action in ('mark_read', 'mark_unread', 'star', 'unstar', 'archive', 'unarchive', 'trash', 'untrash', 'junk', 'not_junk') then
    perform app.postara_apply(p_account_id, v_ids, p_action);
  else
    raise exception 'Nothing here does "%".', p_action using errcode = 'PT422';
  end if;
end $$;
select app.offer('public.postara_act(uuid,jsonb,text,timestamp with time zone)', 'authenticated');

-- What is only known here: whether threads are pinned or muted, their priority by hand, and when to remind of them.
create or replace function public.postara_note(p_account_id uuid, p_threads uuid[], p_notes jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_threads constant uuid[] := app.postara_threads_for(p_account_id, 'organize', p_threads);
  v_days constant int := (p_notes ->> 'remind_days')::int;
begin
  if v_days not between 0 and 365 then raise exception 'Choose up to 365 days.' using errcode = 'PT422'; end if;
  update public.postara_threads set
    is_pinned = coalesce((p_notes ->> 'is_pinned')::boolean, is_pinned), is_muted = coalesce((p_notes ->> 'is_muted')::boolean, is_muted),
    priority = case when p_notes ? 'priority' then p_notes ->> 'priority' else priority end,
    remind_days = case when p_notes ? 'remind_days' then nullif(v_days, 0) else remind_days end,
    remind_at = case when p_notes ? 'remind_days' then case when v_days > 0 then now() + make_interval(days => v_days) end else remind_at end,
    updated_at = now()
  where id = any (v_threads);
end $$;
select app.offer('public.postara_note(uuid,uuid[],jsonb)', 'authenticated');

-- Brings back what was put off and is due, on top of the inbox, and plans the next time.
create or replace function public.postara_wake() returns void language plpgsql security definer set search_path = '' as $$
declare v public.postara_snoozes;
begin
  for v in select * from public.postara_snoozes where status = 'pending' and wake_at <= now() order by wake_at, id limit 500 loop
    perform from public.postara_accounts where id = v.account_id for no key update;
    update public.postara_snoozes set status = 'done' where id = v.id and status = 'pending';
    continue when not found;
    update public.postara_threads set is_snoozed = false, snooze_until = null, woke_at = now(), listed_at = now() where id = v.thread_id;
    perform app.postara_apply(v.account_id, v.message_ids, 'unarchive');
  end loop;
  perform app.wake_work('postara-wake', (select min(wake_at) from public.postara_snoozes where status = 'pending'));
end $$;
select app.offer('public.postara_wake()', 'service_role');

-- What the provider has to be told, with where each mail lies there. Labels go to a provider that knows them.
create or replace function public.postara_waiting_changes(p_account_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_object('id', c.message_id, 'what', c.what, 'wanted', c.wanted, 'changed_at', c.changed_at,
    'places', (select coalesce(jsonb_agg(jsonb_build_object('path', f.path, 'role', f.role, 'uid', p.uid, 'validity', f.validity)), '[]')
      from public.postara_places p join public.postara_folders f on f.id = p.folder_id where p.message_id = c.message_id)) order by c.changed_at), '[]')
  from (select * from public.postara_changes where account_id = p_account_id order by changed_at limit 1000) c
$$;
select app.offer('public.postara_waiting_changes(uuid)', 'service_role');

-- The provider has these changes. One that somebody changed again meanwhile still waits. A mail that was moved lies there
-- under a number of its own, as the next look finds.
create or replace function public.postara_told(p_account_id uuid, p_changes jsonb, p_failed boolean default false) returns void
language plpgsql security definer set search_path = '' as $$
declare v_ids uuid[];
begin
  perform from public.postara_accounts where id = p_account_id for no key update;
  if p_failed then
    update public.postara_changes c set tries = tries + 1 from jsonb_to_recordset(p_changes) t (id uuid, what text)
    where c.message_id = t.id and c.what = t.what;
    with given_up as (delete from public.postara_changes where account_id = p_account_id and tries >= 20 returning message_id)
    select array_agg(message_id) into v_ids from given_up;
  else
    with told as (
      delete from public.postara_changes c using jsonb_to_recordset(p_changes) t (id uuid, what text, changed_at timestamptz)
      where c.message_id = t.id and c.what = t.what and c.changed_at = t.changed_at returning c.message_id
    ) select array_agg(message_id) into v_ids from told;
    delete from public.postara_places p using jsonb_to_recordset(p_changes) t (moved jsonb), jsonb_to_recordset(t.moved) o (path text, uid bigint), public.postara_folders f
    where t.moved is not null and f.account_id = p_account_id and f.path = o.path and p.folder_id = f.id and p.uid = o.uid;
    insert into public.postara_places (folder_id, uid, message_id)
    select f.id, (t.lies ->> 'uid')::bigint, t.id from jsonb_to_recordset(p_changes) t (id uuid, lies jsonb)
    join public.postara_folders f on f.account_id = p_account_id and f.path = t.lies ->> 'path'
    where t.lies ->> 'uid' is not null on conflict do nothing;
  end if;
  if v_ids is not null then
    perform app.postara_settle(v_ids);
    perform app.postara_sum_up(array(select distinct thread_id from public.postara_messages where id = any (v_ids)));
  end if;
end $$;
select app.offer('public.postara_told(uuid,jsonb,boolean)', 'service_role');
