-- Lets an app send mail, in one line. "told" gets what became of letters, as a list of events with their ids.
-- "more" writes the next letters of a mailing, as many as it is asked for, and says whether there are others.
create or replace function app.open_mail(p_app text, p_told regproc, p_more regproc default null) returns void
language sql set search_path = '' as $$
  insert into app.mail_apps (app, told, more) values (p_app, p_told, p_more)
$$;

-- Has the letters looked after at a time, or earlier if that is planned already.
create or replace function public.wake_mail(p_at timestamptz default now()) returns void
language sql security definer set search_path = '' as $$
  select app.wake_work('send-letters', p_at)
$$;
select app.offer('public.wake_mail(timestamp with time zone)', 'service_role');

-- Sends one letter, as the fields of a mailing name them, and gives its id. People's own words can come as "fields",
-- for names in double braces: they stay text, whatever they hold.
create or replace function app.send_letter(
  p_app text, p_workspace_id uuid, p_email text, p_mailing jsonb, p_answers text default null
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v_mailing uuid := gen_random_uuid();
  v_letter uuid;
begin
  -- People may write to each other as they like, machines may not.
  perform public.count_letter(case when (p_mailing ->> 'is_automatic')::boolean then p_email end, auth.uid());
  insert into public.mailings (id, workspace_id, app, can_leave, is_automatic, is_followed, from_name, from_email, reply_to, subject, html, plain, footer)
  select v_mailing, p_workspace_id, p_app, coalesce(can_leave, false), coalesce(is_automatic, false), coalesce(is_followed, false),
    from_name, from_email, reply_to, subject, html, plain, footer
  from jsonb_populate_record(null::public.mailings, p_mailing);
  insert into public.mail_letters (mailing_id, email, answers, fields)
  values (v_mailing, trim(p_email), p_answers, p_mailing -> 'fields') returning id into v_letter;
  perform public.wake_mail();
  return v_letter;
end $$;

-- What somebody typed, for a letter: it is theirs to read as it stands, and nothing in it is markup or a field. Many programs
-- make no link of an address by themselves; what a machine sends repeats the words of strangers, and gets none.
create or replace function app.letter_text(p_text text, p_has_links boolean, out html text, out plain text, out fields jsonb)
language sql immutable set search_path = '' as $$
  select string_agg(case when part[1] is not null then '<br>' when part[3] !~ '\S' then part[3]
      when part[2] is null or not p_has_links then format('{{l%s}}', n) else format('<a href="{{l%1$s}}">{{l%1$s}}</a>', n) end, '' order by n),
    string_agg(case when part[1] is not null then E'\n' when part[3] !~ '\S' then part[3] else format('{{l%s}}', n) end, '' order by n),
    jsonb_object_agg('l' || n, coalesce(part[2], part[3], ''))
  from regexp_matches(p_text, '(\r?\n)|(https?://[^\s<>"]*[^\s<>".,;:!?)\]])|((?:(?!https?://[^\s<>"]*[^\s<>".,;:!?)\]])[^\r\n])+)', 'g')
    with ordinality p (part, n)
$$;

-- An address as it is compared. With brackets, quotes or another dot it would still reach the same mailbox, also
-- that of somebody who left.
create or replace function app.is_address(p_text text) returns boolean language sql immutable set search_path = '' as $$
  select p_text ~ '^[^@]+@[^@]*[^@.]$' and p_text !~ '[][\s<>"(),:;\\\u00AD\u200B-\u200F\u2060\u3002\uFF0E\uFF61\uFEFF]'
$$;

-- Whether a workspace must not write to an address: the person left, it doesn't exist, or someone put it on the list.
create or replace function app.is_suppressed(p_workspace_id uuid, p_email text) returns boolean
language sql stable set search_path = '' as $$
  select not app.is_address(trim(p_email)) or exists (
    select from public.heraldo_suppressions
    where workspace_id = p_workspace_id and coalesce(expires_at > now(), true)
      and (entry_type, value) in (('email', lower(trim(p_email))), ('domain', split_part(lower(trim(p_email)), '@', 2)))
  )
$$;

-- The domain that a workspace's mail really comes from, or came from at a time. A sender whom nobody has proven only gets
-- the answers: the server writes in its own name then, and no domain of the workspace has to do with it.
create or replace function app.sending_domain(p_workspace_id uuid, p_from_email text, p_at timestamptz default now()) returns text
language sql stable set search_path = '' as $$
  select split_part(lower(p_from_email), '@', 2) where exists (
    select from public.mail_senders
    where workspace_id = p_workspace_id and proven_at <= p_at and address in (lower(p_from_email), split_part(lower(p_from_email), '@', 2)))
$$;

create or replace function app.domain_key(p_mailing public.mailings) returns text language sql stable set search_path = '' as $$
  select p_mailing.workspace_id || ' ' || app.sending_domain(p_mailing.workspace_id, p_mailing.from_email)
$$;

-- How many more letters a mailing may send today: by the limit of its sender's domain, and, where it goes to many, by how
-- many people its workspace may reach. Whoever runs the system does so as they like, unless they set a number themselves.
create or replace function app.room_today(p_mailing public.mailings) returns int language sql stable set search_path = '' as $$
  select least(coalesce((
    select s.per_day - coalesce((
      select count from app.mail_counts where key = app.domain_key(p_mailing) and since = date_trunc('day', now(), 'UTC')
    ), 0)
    from public.mail_senders s
    where s.workspace_id = p_mailing.workspace_id and s.address = app.sending_domain(s.workspace_id, p_mailing.from_email)
  ), 1000000), (
    select greatest(reach.per_day - coalesce((
      select count from app.mail_counts where key = 'many by ' || reach.writer and since = date_trunc('day', now(), 'UTC')
    ), 0), 0)
    from app.reach_of(p_mailing.workspace_id) reach
    where exists (select from app.mail_apps where app = p_mailing.app and more is not null)
      and (reach.is_set or not exists (
        select from public.workspaces w join public.user_roles u on u.user_id = w.created_by and u.role = 'super_admin'
        where w.id = p_mailing.workspace_id))
  ))
$$;

-- The first letters of every mailing that has some waiting: enough to choose the next ones from, however long the queue is.
create or replace function app.waiting_letters(p_most int) returns table (id uuid, mailing_id uuid, email text, due_at timestamptz)
language sql stable set search_path = '' as $$
  select l.* from (select distinct mailing_id from public.mail_letters where status = 'waiting' and due_at <= now()) w
    join public.mailings m on m.id = w.mailing_id and m.status = 'active'
    cross join lateral (
      select id, mailing_id, email, due_at from public.mail_letters l
      where l.mailing_id = m.id and l.status = 'waiting' and l.due_at <= now() order by l.due_at limit p_most
    ) l
$$;

-- Hands out the next letters, each marked as on its way before the mail server hears of it. What people wait for
-- goes before what is sent to many, and a tenth of the hour stays free for codes and invitations, which don't
-- queue here. Mailings come along unless they are known. With no letter to hand out, "next" says when to ask again.
create or replace function public.claim_letters(
  p_most int, p_per_hour int default null, p_known uuid[] default '{}'
) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_hour constant timestamptz := date_trunc('hour', now());
  v_room int := 1000000;
  v_room_for_many int := 1000000;
  v_room_today int;
  v_waiting int;
  v_mailing public.mailings;
  v_letters jsonb;
  v_gone jsonb;
begin
  -- Runners take turns here, or they would count the same room twice.
  perform pg_advisory_xact_lock(hashtext('claim_letters'));

  -- Whoever had these disappeared. What the server hadn't got yet is sent after all.
  update public.mail_letters set status = 'waiting' where status = 'sending' and due_at <= now() and not is_begun;
  -- It may have got the others, so nobody sends them again unasked.
  perform public.note_letters(lost) from (
    select jsonb_agg(jsonb_build_object('id', id, 'event', 'uncertain',
      'error', 'The connection to the mail server broke off. It may have sent this or not.')) as lost
    from public.mail_letters where status = 'sending' and due_at <= now()
  ) l where lost is not null;

  p_per_hour := least(p_per_hour, app.whole(app.mail_settings() ->> 'rateLimitPerHour'));
  if p_per_hour is not null then
    select p_per_hour - coalesce(sum(count), 0) into v_room from app.mail_counts where key = 'server' and since = v_hour;
    v_room_for_many := v_room - ceil(p_per_hour / 10.0);
  end if;

  select count(*) into v_waiting from app.waiting_letters(p_most);
  if v_waiting < p_most and v_room_for_many > 0 then
    select * into v_mailing from public.mailings m
    where m.has_more and m.status = 'active' order by m.served_at limit 1;
    if found then
      -- An app that is asked for none can say why its readers wait.
      v_room_today := greatest(app.room_today(v_mailing), 0);
      begin
        execute format('select %s($1, $2)', (select more from app.mail_apps where app = v_mailing.app))
          into v_mailing.has_more using v_mailing.id, least(p_most - v_waiting, v_room_for_many, v_room_today);
      exception when others then
        -- One app's fault must not keep everybody's mail waiting.
        raise warning 'The mailing % was stopped: %', v_mailing.id, sqlerrm;
        update public.mailings set status = 'paused' where id = v_mailing.id;
      end;
      update public.mailings set has_more = v_mailing.has_more,
        served_at = clock_timestamp() + case v_room_today when 0 then interval '5 minutes' else interval '0' end where id = v_mailing.id;
    end if;
  end if;

  -- Someone may have left since this was written.
  loop
    select jsonb_agg(jsonb_build_object('id', l.id, 'event', 'dropped', 'error', 'This address is on the suppression list.')) into v_gone
    from app.waiting_letters(greatest(p_most, 20)) l join public.mailings m on m.id = l.mailing_id
    where m.can_leave and app.is_suppressed(m.workspace_id, l.email) or app.is_blocked(l.email);
    exit when v_gone is null;
    perform public.note_letters(v_gone);
  end loop;

  with waiting as (
    select * from app.waiting_letters(p_most)
  ), mailing as materialized (
    select id, workspace_id, from_email, can_leave, app.room_today(m) as room_today
    from public.mailings m where m.status = 'active' and m.id in (select mailing_id from waiting)
  ), next as (
    select l.id, m.can_leave, row_number() over (partition by m.can_leave order by l.due_at) as place,
      row_number() over (partition by m.workspace_id, m.from_email order by l.due_at) as place_today, m.room_today
    from waiting l join mailing m on m.id = l.mailing_id
  ), chosen as (
    select id, can_leave from next
    where not can_leave or (place <= v_room_for_many and place_today <= room_today)
    order by can_leave, place limit greatest(least(p_most, v_room), 0)
  ), claimed as (
    update public.mail_letters l
    set status = 'sending', attempts = attempts + 1, is_begun = chosen.can_leave,
      -- Whoever wrote to one person hears soon that it may have got lost.
      due_at = now() + case when chosen.can_leave then interval '3 minutes' else interval '40 seconds' end
    from chosen where l.id = chosen.id
    returning l.id, l.mailing_id, l.email, l.fields, l.answers, l.mark, l.attempts
  ), counted as (
    insert into app.mail_counts as c (key, since, count)
    select 'server', v_hour, count(*) from claimed having count(*) > 0
    union all
    select app.domain_key(m), date_trunc('day', now(), 'UTC'), count(*)
    from claimed join public.mailings m on m.id = mailing_id where app.domain_key(m) is not null group by 1
    union all
    select 'many by ' || reach.writer, date_trunc('day', now(), 'UTC'), sum(n)
    from (select workspace_id, count(*) as n from claimed join public.mailings m on m.id = mailing_id
      join app.mail_apps a on a.app = m.app and a.more is not null group by 1) sent, app.reach_of(workspace_id) reach
    group by 1
    on conflict (key, since) do update set count = c.count + excluded.count
  )
  select jsonb_agg(to_jsonb(claimed)) into v_letters from claimed;

  if v_letters is not null then
    -- Should this runner disappear, another one goes on.
    perform public.wake_mail(now() + interval '45 seconds');
    return jsonb_build_object('letters', v_letters, 'mailings', (
      select coalesce(jsonb_agg(to_jsonb(m) || jsonb_build_object('is_proven', app.sending_domain(m.workspace_id, m.from_email) is not null)), '[]')
      from public.mailings m
      where m.id <> all (p_known) and m.id in (select (l ->> 'mailing_id')::uuid from jsonb_array_elements(v_letters) l)
    ));
  end if;
  delete from app.mail_counts where since < now() - interval '2 days';
  return jsonb_build_object('letters', '[]'::jsonb, 'mailings', '[]'::jsonb, 'next', (
    select min(at) from (
      select case l.status when 'sending' then l.due_at else greatest(l.due_at, now() + interval '1 minute') end as at
      from public.mail_letters l join public.mailings m on m.id = l.mailing_id
      where l.status = 'sending' or l.status = 'waiting' and m.status = 'active'
      union all
      -- An app may look through many before it finds the next one who is meant.
      select case when v_room_for_many > 0 and app.room_today(m) > 0 then now() else now() + interval '5 minutes' end
      from public.mailings m where has_more and status = 'active'
    ) t
  ));
end $$;
select app.offer('public.claim_letters(int,int,uuid[])', 'service_role');

-- Notes that the mail server is about to get a letter, unless it took so long that another runner has it.
create or replace function public.begin_letter(p_id uuid, p_attempts int) returns boolean
language sql security definer set search_path = '' as $$
  with begun as (
    update public.mail_letters set is_begun = true, due_at = now() + interval '40 seconds'
    where id = p_id and attempts = p_attempts and status = 'sending' returning id
  )
  select exists (select from begun)
$$;
select app.offer('public.begin_letter(uuid,int)', 'service_role');

-- Writes down what became of letters and tells their apps. Events are "sent", "later" (the server asked to wait),
-- "held" (it was not reached), "failed", "uncertain" and "dropped", then "opened", "clicked", "bounced", "complained", "left",
-- "replied", and "arrived" for one that we wrote to ourselves.
create or replace function public.note_letters(p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  for v in
    with event as (
      select e ->> 'event' as event, (e ->> 'id')::uuid as id, e from jsonb_array_elements(p_events) e
    ), settled as (
      update public.mail_letters l set
        status = case event when 'held' then 'waiting' when 'later' then case when attempts < 6 then 'waiting' else 'failed' end else event end,
        attempts = attempts - (event = 'held')::int,
        due_at = case event
          when 'held' then now() + interval '2 minutes'
          when 'later' then now() + interval '5 minutes' * power(3, attempts - 1)
          else now() end,
        error = e ->> 'error',
        fields = case when event in ('sent', 'failed', 'dropped') then null else fields end
      from event
      where l.id = event.id and (l.status in ('waiting', 'sending') or l.status = 'uncertain' and event in ('sent', 'failed'))
        and event in ('sent', 'later', 'held', 'failed', 'uncertain', 'dropped')
      returning l.mailing_id, l.email, case when event = 'later' then l.status else event end as event, e
    ), echoed as (
      update public.mail_letters l set echoes = echoes + 1
      from (select distinct on (id) * from event) event
      -- A reader's program may load a picture again and again.
      where l.id = event.id and event in ('opened', 'clicked', 'bounced', 'complained', 'left', 'replied', 'arrived')
        and (echoes < 200 or event in ('complained', 'left'))
      returning l.mailing_id, l.email, event, e
    ), known as (
      select * from settled where event <> 'waiting' union all select * from echoed
    ), suppressed as (
      insert into public.heraldo_suppressions as s (workspace_id, value, reason, source)
      select distinct on (1, 2) m.workspace_id, lower(trim(k.email)),
        case k.event when 'left' then 'unsubscribed' when 'complained' then 'complaint' else 'hard_bounce' end,
        case when k.event in ('left', 'complained') then 'reader' else 'delivery' end
      from known k join public.mailings m on m.id = k.mailing_id
      where k.event in ('left', 'complained') or k.event in ('failed', 'bounced') and k.e ->> 'bounce' = 'hard'
      on conflict (workspace_id, entry_type, value) do update
        set reason = excluded.reason, source = excluded.source, expires_at = null
        where excluded.source = 'reader'
    )
    select m.app, jsonb_agg(k.e || jsonb_build_object('event', k.event)) as events
    from known k join public.mailings m on m.id = k.mailing_id
    group by m.app
  loop
    begin
      perform public.tell_of_letters(v.app, v.events);
    exception when others then
      -- What became of the letters is written down either way; the app hears of it later.
      raise warning '% could not be told of its letters: %', v.app, sqlerrm;
      perform public.schedule_work('tell-of-letters', to_jsonb(v), now() + interval '1 minute');
    end;
  end loop;
end $$;
select app.offer('public.note_letters(jsonb)', 'service_role');

create or replace function public.tell_of_letters(p_app text, p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
begin
  execute format('select %s($1)', (select told from app.mail_apps where app = p_app)) using p_events;
end $$;
select app.offer('public.tell_of_letters(text,jsonb)', 'service_role');

-- A letter as its own links know it: whoever holds one proves it with the mark.
create or replace function public.find_letter(p_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('mark', l.mark, 'email', l.email, 'workspace_id', m.workspace_id, 'app', m.app, 'can_leave', m.can_leave)
  from public.mail_letters l join public.mailings m on m.id = l.mailing_id where l.id = p_id
$$;
select app.offer('public.find_letter(uuid)', 'service_role');

-- Has the mailbox for returned mail read in so many seconds. Sending starts it, and then it keeps itself going.
create or replace function public.wake_mailbox(p_after int) returns void language sql security definer set search_path = '' as $$
  insert into public.due_work (kind, due_at)
  select 'read-returned-mail', now() + p_after * interval '1 second'
  where not exists (select from public.due_work where kind = 'read-returned-mail' and status = 'waiting')
$$;
select app.offer('public.wake_mailbox(int)', 'service_role');

-- What came back to a mailbox, together with how far it is read, so that nothing counts twice.
create or replace function public.note_returned_mail(p_mailbox text, p_validity text, p_last_uid bigint, p_events jsonb default '[]')
returns void language plpgsql security definer set search_path = '' as $$
begin
  insert into public.mailbox_places as p (mailbox, validity, last_uid) values (p_mailbox, p_validity, p_last_uid)
  on conflict (mailbox) do update set validity = excluded.validity, last_uid = excluded.last_uid
    where p.validity <> excluded.validity or p.last_uid < excluded.last_uid;
  if found then perform public.note_letters(p_events); end if;
end $$;
select app.offer('public.note_returned_mail(text,text,bigint,jsonb)', 'service_role');
