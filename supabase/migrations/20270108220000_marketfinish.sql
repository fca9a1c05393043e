-- The purchase that a refund takes back.
alter table public.heraldo_events add column refund_of uuid references public.heraldo_events (id) on delete set null;
create index on public.heraldo_events (refund_of) where refund_of is not null;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function heraldo_check_campaign(uuid);

create or replace function app.sending_domain(p_workspace_id uuid, p_from_email text, p_at timestamptz default now()) returns text
language sql stable set search_path = '' as $$
  select split_part(lower(p_from_email), '@', 2) where exists (
    select from public.mail_senders
    where workspace_id = p_workspace_id and proven_at <= p_at and address in (lower(p_from_email), split_part(lower(p_from_email), '@', 2)))
$$;

create or replace function app.domain_key(p_mailing public.mailings) returns text language sql stable set search_path = '' as $$
  select p_mailing.workspace_id || ' ' || app.sending_domain(p_mailing.workspace_id, p_mailing.from_email)
$$;

create or replace function app.room_today(p_mailing public.mailings, p_people_per_day int) returns int language sql stable set search_path = '' as $$
  select least(coalesce((
    select s.per_day - coalesce((
      select count from app.mail_counts where key = app.domain_key(p_mailing) and since = date_trunc('day', now(), 'UTC')
    ), 0)
    from public.mail_senders s
    where s.workspace_id = p_mailing.workspace_id and s.address = app.sending_domain(s.workspace_id, p_mailing.from_email)
  ), 1000000), (
    select greatest(coalesce(p_people_per_day, reach.per_day) - coalesce((
      select count from app.mail_counts where key = 'many by ' || reach.writer and since = date_trunc('day', now(), 'UTC')
    ), 0), 0)
    from app.reach_of(p_mailing.workspace_id) reach
    where exists (select from app.mail_apps where app = p_mailing.app and more is not null)
      and (p_people_per_day is not null or not exists (
        select from public.workspaces w join public.user_roles u on u.user_id = w.created_by and u.role = 'super_admin'
        where w.id = p_mailing.workspace_id))
  ))
$$;

create or replace function public.claim_letters(
  p_most int, p_per_hour int default null, p_known uuid[] default '{}', p_people_per_day int default null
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

  -- Whoever sent these disappeared. The server may have them, so nobody sends them again unasked.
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
      v_room_today := greatest(app.room_today(v_mailing, p_people_per_day), 0);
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
    select id, workspace_id, from_email, can_leave, app.room_today(m, p_people_per_day) as room_today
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
    set status = 'sending', attempts = attempts + 1,
      -- Whoever wrote to one person hears soon that it may have got lost.
      due_at = now() + case when chosen.can_leave then interval '3 minutes' else interval '40 seconds' end
    from chosen where l.id = chosen.id
    returning l.id, l.mailing_id, l.email, l.fields, l.answers, l.mark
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
      select case when v_room_for_many > 0 and app.room_today(m, p_people_per_day) > 0 then now() else now() + interval '5 minutes' end
      from public.mailings m where has_more and status = 'active'
    ) t
  ));
end $$;

select app.offer('public.claim_letters(int,int,uuid[],int)', 'service_role');

create or replace function public.heraldo_check_campaign(p_campaign_id uuid)
returns table (recipients int, gap text, per_day int, sent_today int, domain text, unproven_sender text) language sql stable security definer set search_path = '' as $$
  select app.heraldo_count_readers(c), app.heraldo_gap(c), d.daily_send_limit,
    coalesce((select count from app.mail_counts where key = c.workspace_id || ' ' || d.domain and since = date_trunc('day', now(), 'UTC')), 0)::int, d.domain,
    case when app.sending_domain(c.workspace_id, sender.from_email) is null then sender.from_email end
  from public.heraldo_campaigns c cross join lateral public.heraldo_sender(c.workspace_id) sender left join public.heraldo_domain_reputation d
    on d.workspace_id = c.workspace_id and d.domain = app.sending_domain(c.workspace_id, sender.from_email)
  where c.id = p_campaign_id and c.workspace_id = any (app.my_workspaces())
$$;

select app.offer('public.heraldo_check_campaign(uuid)', 'authenticated');

create or replace function public.heraldo_begin_job(p_job_id uuid, p_mailing jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_job public.heraldo_send_jobs;
  v_campaign public.heraldo_campaigns;
begin
  update public.heraldo_send_jobs j set status = 'sending', started_at = now(), last_subscriber = default,
    waves = case when exists (
      select from public.mail_senders s where s.workspace_id = j.workspace_id and s.per_day is not null
        and s.address = app.sending_domain(s.workspace_id, p_mailing ->> 'from_email')) then '{80,60,40,20,0}' else '{0}'::int[] end
  where id = p_job_id and status = 'preparing' returning * into v_job;
  if not found then return; end if;
  select * into v_campaign from public.heraldo_campaigns where id = v_job.campaign_id;
  insert into public.mailings (id, workspace_id, app, can_leave, is_automatic, is_followed, has_more, from_name, from_email, reply_to, subject, html, footer, pictures)
  select p_job_id, v_job.workspace_id, 'heraldo', true, true, true, true, from_name, from_email, reply_to, subject, html, footer, pictures
  from jsonb_populate_record(null::public.mailings, p_mailing);
  perform app.heraldo_begin_test(v_job, v_campaign);
  perform app.heraldo_end_plan(v_job.campaign_id, true);
  perform public.wake_mail();
end $$;

select app.offer('public.heraldo_begin_job(uuid,jsonb)', 'service_role');

create or replace function public.heraldo_change_campaign(p_campaign_id uuid, p_action text) returns text
language plpgsql security definer set search_path = '' as $$
declare
  v_campaign public.heraldo_campaigns;
  v_job public.heraldo_send_jobs;
  v_to text;
  v_label text;
begin
  select * into v_campaign from public.heraldo_campaigns
  where id = p_campaign_id and workspace_id = any (app.my_workspaces('editor')) for update;
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  select * into v_job from public.heraldo_send_jobs
  where campaign_id = p_campaign_id and status in ('queued', 'preparing', 'sending', 'paused') for update;

  case p_action
    when 'pause' then v_to := 'paused'; v_label := 'Campaign paused';
    when 'resume' then v_to := 'sending'; v_label := 'Campaign resumed';
    when 'cancel' then v_to := case when v_job.started_at is null and v_campaign.sent_at is null then 'draft' else 'cancelled' end; v_label := 'Sending cancelled';
    when 'archive' then v_to := 'archived'; v_label := 'Campaign archived';
    when 'restore' then v_to := case when v_campaign.sent_at is null then 'draft'
      when (select status from public.heraldo_send_jobs where campaign_id = p_campaign_id order by created_at desc limit 1) in ('cancelled', 'failed') then 'cancelled'
      else 'sent' end; v_label := 'Campaign restored';
    else raise exception 'Invalid action' using errcode = '22023';
  end case;
  if p_action = 'pause' and v_job.status is distinct from 'sending' or p_action = 'resume' and v_job.status is distinct from 'paused'
    or p_action = 'cancel' and v_job.id is null or p_action = 'restore' and v_campaign.status <> 'archived' then
    raise exception 'This campaign has moved on meanwhile.' using errcode = 'PT409';
  end if;

  if p_action in ('pause', 'resume') then
    update public.heraldo_send_jobs set status = v_to, paused_at = case p_action when 'pause' then now() end, error_message = null where id = v_job.id;
    update public.mailings set status = case p_action when 'pause' then 'paused' else 'active' end where id = any (app.heraldo_mailings(v_job.id));
    perform app.heraldo_move_test(v_job.id, p_action);
    if p_action = 'resume' then perform public.wake_mail(); end if;
  elsif v_job.id is not null then
    update public.heraldo_send_jobs set status = 'cancelled', completed_at = now(), error_message = null where id = v_job.id;
    update public.mailings set status = 'ended', has_more = false where id = any (app.heraldo_mailings(v_job.id));
    perform app.heraldo_move_test(v_job.id, p_action);
    delete from public.heraldo_sends s using public.mail_letters l where l.mailing_id = any (app.heraldo_mailings(v_job.id)) and l.status = 'waiting' and s.id = l.id;
    delete from public.mail_letters where mailing_id = any (app.heraldo_mailings(v_job.id)) and status = 'waiting';
    delete from app.heraldo_recipients where job_id = v_job.id;
    perform app.heraldo_end_plan(p_campaign_id, false);
  end if;
  -- What reached its first readers has gone out, however it ended.
  update public.heraldo_campaigns set status = v_to,
    sent_at = case when p_action in ('cancel', 'archive') and v_job.started_at is not null then now() else sent_at end,
    schedule = case when v_to = 'draft' then null else schedule end where id = p_campaign_id;
  insert into public.heraldo_campaign_events (workspace_id, campaign_id, event_type, title, description, metadata)
  values (v_campaign.workspace_id, p_campaign_id, 'status_change', v_label, 'Status changed to ' || v_to,
    jsonb_build_object('action', p_action, 'new_status', v_to));
  return v_label;
end $$;

select app.offer('public.heraldo_change_campaign(uuid,text)', 'authenticated');

create or replace function public.heraldo_verify_sender(p_id uuid, p_code text) returns boolean
language plpgsql security definer set search_path = '' as $$
declare v_code app.heraldo_sender_codes;
begin
  update app.heraldo_sender_codes c set tries = tries + 1 from public.heraldo_sender_identities s
  where c.identity_id = p_id and s.id = p_id and s.from_email = c.email and s.workspace_id = any (app.my_workspaces('editor')) and c.expires_at > now() and c.tries < 5
  returning c.* into v_code;
  if v_code.identity_id is null then
    raise exception 'This code no longer holds. Ask for another one.' using errcode = 'PT409';
  end if;
  if v_code.digest <> encode(sha256((p_id || trim(p_code))::bytea), 'hex') then
    update public.heraldo_sender_identities set status = 'failed' where id = p_id;
    return false;
  end if;
  delete from app.heraldo_sender_codes where identity_id = p_id;
  insert into public.mail_senders (workspace_id, address, proven_at)
  select workspace_id, from_email, now() from public.heraldo_sender_identities where id = p_id
  on conflict (workspace_id, address) do update set proven_at = coalesce(mail_senders.proven_at, excluded.proven_at);
  update public.heraldo_sender_identities set status = 'verified'
  where from_email = v_code.email and workspace_id = (select workspace_id from public.heraldo_sender_identities where id = p_id);
  return true;
end $$;

select app.offer('public.heraldo_verify_sender(uuid,text)', 'authenticated');

create or replace function app.heraldo_domain_of(p_campaign_id uuid) returns text language sql stable set search_path = '' as $$
  select app.sending_domain(m.workspace_id, m.from_email, s.sent_at)
  from public.heraldo_sends s join public.mail_letters l on l.id = s.id join public.mailings m on m.id = l.mailing_id
  where s.campaign_id = p_campaign_id and s.sent_at is not null limit 1
$$;

create or replace function app.heraldo_domain_counts(p_workspace_id uuid, p_domain text, p_from timestamptz) returns jsonb
language sql stable set search_path = '' as $$
  with campaign as (
    select campaign_id, sum(sent) as sent, sum(bounced) as bounced, sum(complained) as complained
    from public.heraldo_counts where workspace_id = p_workspace_id and at >= p_from group by 1
  )
  select jsonb_build_object('sent', coalesce(sum(sent), 0), 'bounced', coalesce(sum(bounced), 0), 'complained', coalesce(sum(complained), 0))
  from campaign where app.heraldo_domain_of(campaign_id) = p_domain
$$;

create or replace function app.heraldo_warm_counts(p_workspace_id uuid, p_domain text, p_from timestamptz) returns jsonb
language sql stable set search_path = '' as $$
  with campaign as (
    select campaign_id, count(*) as sent, count(bounced_at) as bounced, count(complained_at) as complained
    from public.heraldo_sends where workspace_id = p_workspace_id and sent_at >= p_from group by 1
  )
  select jsonb_build_object('sent', coalesce(sum(sent), 0), 'bounced', coalesce(sum(bounced), 0), 'complained', coalesce(sum(complained), 0))
  from campaign where app.heraldo_domain_of(campaign_id) = p_domain
$$;

create or replace function public.heraldo_revenue(p_workspace_id uuid, p_from timestamptz default null, p_to timestamptz default null)
returns table (campaign_id uuid, currency text, amount numeric, purchases int) language sql stable set search_path = '' as $$
  select e.campaign_id, e.currency, sum(e.amount), (count(*) filter (where e.amount > 0))::int
  from public.heraldo_events e left join public.heraldo_events bought on bought.id = e.refund_of
  where e.workspace_id = p_workspace_id and e.amount is not null
    and (p_from is null or e.occurred_at >= p_from and coalesce(bought.occurred_at >= p_from, true))
    and (p_to is null or coalesce(bought.occurred_at, e.occurred_at) < p_to)
  group by 1, 2 order by 3 desc
$$;

select app.offer('public.heraldo_revenue(uuid,timestamp with time zone,timestamp with time zone)', 'authenticated');

create or replace function app.heraldo_refunded(p_refund public.heraldo_events) returns public.heraldo_events
language sql security definer set search_path = '' as $$
  select * from public.heraldo_events bought
  where workspace_id = p_refund.workspace_id and (subscriber_id = p_refund.subscriber_id or subscriber_id is null and email = p_refund.email)
    and amount > 0 and currency = p_refund.currency and occurred_at <= p_refund.occurred_at
    and (p_refund.campaign_id is null or campaign_id = p_refund.campaign_id)
    and amount + p_refund.amount + coalesce((select sum(amount) from public.heraldo_events where refund_of = bought.id), 0) >= 0
  order by occurred_at desc, id limit 1
$$;

create or replace function public.heraldo_report_event(p_workspace_id uuid, p_event jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_event public.heraldo_events := jsonb_populate_record(null::public.heraldo_events, p_event);
  v_is_named constant boolean := v_event.campaign_id is not null;
  v_bought public.heraldo_events;
  v_new public.heraldo_events;
begin
  if v_is_named and not exists (select from public.heraldo_campaigns where id = v_event.campaign_id and workspace_id = p_workspace_id) then
    raise exception 'There is no such campaign.' using errcode = 'PT422';
  end if;
  v_event.workspace_id := p_workspace_id;
  v_event.email := lower(trim(v_event.email));
  v_event.occurred_at := least(coalesce(v_event.occurred_at, now()), now());
  v_event.subscriber_id := (select id from public.heraldo_subscribers where workspace_id = p_workspace_id and lower(email) = v_event.email limit 1);
  if v_event.amount < 0 then
    -- Two refunds at once must not take back the same purchase.
    perform pg_advisory_xact_lock(hashtext('refund ' || p_workspace_id || v_event.email));
    v_bought := app.heraldo_refunded(v_event);
    v_event.campaign_id := coalesce(v_event.campaign_id, v_bought.campaign_id);
  elsif not v_is_named then
    select campaign_id into v_event.campaign_id from public.heraldo_link_clicks
    where subscriber_id = v_event.subscriber_id and clicked_at between v_event.occurred_at - interval '30 days' and v_event.occurred_at
    order by clicked_at desc limit 1;
  end if;

  insert into public.heraldo_custom_events (workspace_id, key, name)
  values (p_workspace_id, v_event.key, initcap(translate(v_event.key, '._', '  '))) on conflict (workspace_id, key) do nothing;
  insert into public.heraldo_events (workspace_id, key, email, subscriber_id, amount, currency, campaign_id, refund_of, properties, external_id, occurred_at)
  values (p_workspace_id, v_event.key, v_event.email, v_event.subscriber_id, v_event.amount, v_event.currency, v_event.campaign_id, v_bought.id,
    coalesce(v_event.properties, '{}'), v_event.external_id, v_event.occurred_at)
  on conflict (workspace_id, external_id) do nothing returning * into v_new;
  if v_new.id is null then
    return (select id from public.heraldo_events where workspace_id = p_workspace_id and external_id = v_event.external_id);
  end if;
  perform app.heraldo_credit(v_new, v_is_named) where v_new.amount is not null;

  if v_new.subscriber_id is not null then
    -- Whoever reached a goal hears no more of what leads there.
    perform app.heraldo_leave_for(p_workspace_id, array[v_new.subscriber_id], 'goal', v_event.key);
    perform app.heraldo_start(p_workspace_id, 'event', v_event.key, array[v_new.subscriber_id]);
  end if;
  return v_new.id;
end $$;

select app.offer('public.heraldo_report_event(uuid,jsonb)', 'service_role');

create or replace function app.heraldo_credit(p_event public.heraldo_events, p_is_named boolean) returns void
language sql security definer set search_path = '' as $$
  insert into public.heraldo_credits (event_id, campaign_id, workspace_id, currency, occurred_at, last_touch, first_touch, linear)
  select p_event.id, c.campaign_id, c.workspace_id, c.currency, c.occurred_at,
    c.last_touch * p_event.amount / bought.amount, c.first_touch * p_event.amount / bought.amount, c.linear * p_event.amount / bought.amount
  from public.heraldo_credits c join public.heraldo_events bought on bought.id = c.event_id where c.event_id = p_event.refund_of;

  with credited as (
    select campaign_id, min(clicked_at) as first_at, max(clicked_at) as last_at from public.heraldo_link_clicks
    where not p_is_named and p_event.amount >= 0 and subscriber_id = p_event.subscriber_id
      and clicked_at between p_event.occurred_at - interval '30 days' and p_event.occurred_at group by 1
    union all
    select p_event.campaign_id, p_event.occurred_at, p_event.occurred_at where p_is_named and p_event.refund_of is null
  )
  insert into public.heraldo_credits (event_id, campaign_id, workspace_id, currency, occurred_at, last_touch, first_touch, linear)
  select p_event.id, campaign_id, p_event.workspace_id, p_event.currency, p_event.occurred_at,
    case row_number() over (order by last_at desc, campaign_id) when 1 then p_event.amount else 0 end,
    case row_number() over (order by first_at, campaign_id) when 1 then p_event.amount else 0 end,
    p_event.amount / count(*) over ()
  from credited
$$;

create or replace function app.heraldo_full_day() returns text language sql immutable set search_path = '' as $$
  select 'The limit for a day is reached. The others get it as soon as there is room again.'
$$;

create or replace function app.heraldo_more(p_job_id uuid, p_most int) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_job public.heraldo_send_jobs;
  v_campaign public.heraldo_campaigns;
  v_reached text;
  v_part uuid[];
  v_found uuid[];
  v_last uuid;
  v_tried uuid[];
  v_written int;
  v_top constant uuid := '00000000-0000-0000-0000-000000000000';
begin
  select * into strict v_job from public.heraldo_send_jobs where id = p_job_id for update;
  select * into strict v_campaign from public.heraldo_campaigns where id = v_job.campaign_id;
  if p_most = 0 then
    update public.heraldo_send_jobs set error_message = app.heraldo_full_day() where id = p_job_id;
    return true;
  elsif v_job.error_message = app.heraldo_full_day() then
    update public.heraldo_send_jobs set error_message = null where id = p_job_id;
  end if;
  v_reached := app.heraldo_reached_sql(v_campaign);
  select array_agg(v.id order by variant_label) into v_tried
  from public.heraldo_ab_variants v join public.heraldo_ab_tests t on t.id = v.test_id where t.job_id = p_job_id;
  if v_job.test_left > 0 then
    p_most := least(p_most, v_job.test_left);
  elsif v_job.waves <> '{0}' then
    v_reached := v_reached || format(' and r.engagement_score >= %s', v_job.waves[1]);
  end if;
  if v_tried is not null or v_job.waves <> '{0}' then
    -- The list is gone through several times.
    v_reached := v_reached || format(' and (select min(s.id::text) from public.heraldo_sends s where s.campaign_id = %L and lower(s.email) = lower(r.email)) is null', v_campaign.id);
  end if;

  -- A row of the list is looked at in one go, also when few of it are meant.
  select array(select id from unnest(reader_ids) id where id > v_job.last_subscriber) into v_part
  from app.heraldo_recipients where job_id = p_job_id and last_id > v_job.last_subscriber order by last_id limit 1;
  if v_part is not null then
    execute format('select array(select r.id from public.heraldo_subscribers r where r.id = any ($1) and %s order by r.id limit $2)', v_reached)
      into v_found using v_part, p_most;
    v_last := case when cardinality(v_found) = p_most then v_found[p_most] else (select id from unnest(v_part) id order by id desc limit 1) end;
    update public.heraldo_send_jobs set last_subscriber = v_last where id = p_job_id;
  end if;

  with send as (
    insert into public.heraldo_sends (workspace_id, campaign_id, subscriber_id, email, variant_id)
    select workspace_id, v_campaign.id, id, email,
      -- Each subject line in turn. The list's order says nothing about its readers.
      case when v_job.test_left > 0 then v_tried[1 + (12000000 - v_job.test_left + row_number() over (order by id)) % array_length(v_tried, 1)] end
    from public.heraldo_subscribers where id = any (v_found)
    on conflict do nothing returning id, subscriber_id, variant_id
  ), letter as (
    insert into public.mail_letters (id, mailing_id, email, fields)
    select send.id, coalesce(send.variant_id, chosen.id, p_job_id), reader.email, app.heraldo_fields(reader, v_job.rules)
    from send join public.heraldo_subscribers reader on reader.id = send.subscriber_id
    left join public.heraldo_ab_variants chosen on chosen.id = any (v_tried) and chosen.is_chosen
    returning 1
  )
  select count(*) into v_written from letter;

  if v_job.test_left > 0 then
    update public.heraldo_send_jobs set test_left = test_left - v_written where id = p_job_id;
    if v_written = v_job.test_left or v_last is null and v_job.has_turned then
      perform app.heraldo_await_winner(p_job_id);
      return false;
    elsif v_last is null then
      update public.heraldo_send_jobs set has_turned = true, last_subscriber = v_top where id = p_job_id;
    end if;
    return true;
  elsif v_last is null and array_length(v_job.waves, 1) > 1 then
    update public.heraldo_send_jobs set waves = waves[2:], last_subscriber = v_top where id = p_job_id;
    return true;
  end if;
  if v_last is null then perform app.heraldo_finish(p_job_id, false); end if;
  return v_last is not null;
end $$;

create or replace function app.heraldo_told(p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  for v in
    with event as (
      select (e ->> 'id')::uuid as id, e ->> 'event' as event, least(coalesce((e ->> 'at')::timestamptz, now()), now()) as at, e
      from jsonb_array_elements(p_events) e
    ), leaving as (
      -- By however many old mails somebody says so, they leave once, until they come back.
      select distinct on (coalesce(s.subscriber_id, s.id)) s.id from event join public.heraldo_sends s on s.id = event.id
      where event = 'left' and not exists (
        select from public.heraldo_sends other join public.heraldo_subscribers r on r.id = other.subscriber_id
        where other.subscriber_id = s.subscriber_id and other.id <> s.id and other.unsubscribed_at is not null and r.unsubscribed_at < now())
      order by coalesce(s.subscriber_id, s.id), at
    ), known as (
      select event.*, s.sent_at as before_sent, s.delivered_at as before_delivered, s.opened_at as before_opened,
        s.clicked_at as before_clicked, s.bounced_at as before_bounced, s.unsubscribed_at as before_left, s.complained_at as before_complained,
        s.status as before_status
      from event join public.heraldo_sends s on s.id = event.id where event <> 'left' or s.id in (select id from leaving)
    ), stamped as (
      update public.heraldo_sends s set
        status = case when event in ('sent', 'failed', 'uncertain', 'dropped', 'bounced') then event else status end,
        -- A quick reader is noted before the mail server's own answer, and proves it.
        sent_at = coalesce(s.sent_at, case when event in ('sent', 'opened', 'clicked', 'left', 'complained') or event = 'failed' and e ? 'bounce' then at end),
        delivered_at = case when event = 'sent' or s.sent_at is null and event in ('opened', 'clicked', 'left', 'complained') then at
          when event <> 'bounced' then s.delivered_at end,
        opened_at = coalesce(s.opened_at, case when event = 'opened' then at end),
        clicked_at = coalesce(s.clicked_at, case when event = 'clicked' then at end),
        bounced_at = coalesce(s.bounced_at, case when event in ('bounced', 'failed') and e ? 'bounce' then at end),
        bounce_type = coalesce(s.bounce_type, case when event in ('bounced', 'failed') then e ->> 'bounce' end),
        unsubscribed_at = coalesce(s.unsubscribed_at, case when event = 'left' then at end),
        left_by = coalesce(s.left_by, case when event = 'left' then e ->> 'by' end),
        complained_at = coalesce(s.complained_at, case when event = 'complained' then at end),
        error_message = coalesce(e ->> 'error', s.error_message)
      from known where s.id = known.id
      returning s.*, known.event, known.at, known.e, before_sent, before_delivered, before_opened, before_clicked, before_bounced, before_left, before_complained, before_status
    ), counted as (
      insert into public.heraldo_counts as c
        (campaign_id, workspace_id, at, sent, delivered, opened, clicked, bounced, hard_bounced, unsubscribed, complained, opens, clicks)
      select campaign_id, workspace_id, at, sum(sent), sum(delivered), sum(opened), sum(clicked), sum(bounced), sum(hard), sum(gone), sum(complained), sum(opens), sum(clicks)
      from (
        select campaign_id, workspace_id, app.half_hour(sent_at) as at,
          (before_sent is null)::int as sent, (delivered_at is not null)::int - (before_delivered is not null)::int as delivered,
          -- Some open a mail before the sender has said that it went out. With that, it is counted.
          (opened_at is not null and (before_opened is null or before_sent is null))::int as opened,
          (clicked_at is not null and (before_clicked is null or before_sent is null))::int as clicked,
          (bounced_at is not null and (before_bounced is null or before_sent is null))::int as bounced,
          (bounced_at is not null and (before_bounced is null or before_sent is null) and bounce_type = 'hard')::int as hard,
          (unsubscribed_at is not null and (before_left is null or before_sent is null))::int as gone,
          (complained_at is not null and (before_complained is null or before_sent is null))::int as complained,
          0 as opens, 0 as clicks
        from stamped where sent_at is not null
        union all
        select campaign_id, workspace_id, app.half_hour(at), 0, 0, 0, 0, 0, 0, 0, 0,
          (event = 'opened' and before_opened is null)::int, (event = 'clicked' and before_clicked is null)::int
        from stamped where event in ('opened', 'clicked')
      ) change group by 1, 2, 3
      on conflict (campaign_id, at) do update set sent = c.sent + excluded.sent, delivered = c.delivered + excluded.delivered,
        opened = c.opened + excluded.opened, clicked = c.clicked + excluded.clicked, bounced = c.bounced + excluded.bounced,
        hard_bounced = c.hard_bounced + excluded.hard_bounced, unsubscribed = c.unsubscribed + excluded.unsubscribed,
        complained = c.complained + excluded.complained, opens = c.opens + excluded.opens, clicks = c.clicks + excluded.clicks
    ), tried as (
      update public.heraldo_ab_variants a set sends = a.sends + t.sent, opens = a.opens + t.opened, clicks = a.clicks + t.clicked,
        bounces = a.bounces + t.bounced, unsubscribes = a.unsubscribes + t.gone
      from (
        select variant_id, count(*) filter (where sent_at is not null and before_sent is null) as sent,
          count(*) filter (where opened_at is not null and before_opened is null) as opened, count(*) filter (where clicked_at is not null and before_clicked is null) as clicked,
          count(*) filter (where bounced_at is not null and before_bounced is null) as bounced, count(*) filter (where unsubscribed_at is not null and before_left is null) as gone
        from stamped where variant_id is not null group by 1
      ) t where a.id = t.variant_id
    ), by_device as (
      insert into public.heraldo_device_counts as c (campaign_id, workspace_id, day, device, browser, country, opens, clicks)
      select campaign_id, workspace_id, (at at time zone app.workspace_zone(workspace_id))::date, coalesce(e ->> 'device', 'Unknown'), coalesce(e ->> 'browser', 'Unknown'), coalesce(e ->> 'country', ''),
        count(*) filter (where event = 'opened'), count(*) filter (where event = 'clicked')
      from stamped where event in ('opened', 'clicked') group by 1, 2, 3, 4, 5, 6
      on conflict (campaign_id, day, device, browser, country) do update set opens = c.opens + excluded.opens, clicks = c.clicks + excluded.clicks
    ), opened as (
      insert into public.heraldo_open_events (workspace_id, campaign_id, subscriber_id, opened_at, device, browser, country)
      select workspace_id, campaign_id, subscriber_id, at, e ->> 'device', e ->> 'browser', e ->> 'country' from stamped where event = 'opened'
    ), clicked as (
      insert into public.heraldo_link_clicks (workspace_id, campaign_id, subscriber_id, url, clicked_at, device, browser, country)
      select workspace_id, campaign_id, subscriber_id, left(e ->> 'url', 2000), at, e ->> 'device', e ->> 'browser', e ->> 'country' from stamped where event = 'clicked'
    ), fed as (
      insert into public.heraldo_activity_feed (workspace_id, event_type, campaign_name, subscriber_email, detail, created_at)
      select s.workspace_id, case event when 'left' then 'unsubscribed' when 'failed' then 'bounced' else event end, c.name, s.email,
        case event when 'opened' then 'Opened it' when 'clicked' then 'Clicked ' || left(e ->> 'url', 200) when 'left' then 'Unsubscribed'
          when 'complained' then 'Reported it as spam' when 'replied' then 'Answered it' else coalesce(e ->> 'error', 'Could not be delivered') end, at
      from stamped s join public.heraldo_campaigns c on c.id = s.campaign_id
      where event in ('clicked', 'bounced', 'replied') or event = 'opened' and before_opened is null or event = 'failed' and e ? 'bounce'
        -- However often somebody presses it.
        or event = 'left' and before_left is null or event = 'complained' and before_complained is null
    ), left_behind as (
      insert into public.heraldo_send_errors as o (id, workspace_id, subscriber_email, campaign_name, error_type, error_message, severity)
      select s.id, s.workspace_id, s.email, c.name, case event when 'uncertain' then 'uncertain' else 'refused' end, coalesce(e ->> 'error', ''),
        case event when 'uncertain' then 'high' else 'medium' end
      from stamped s join public.heraldo_campaigns c on c.id = s.campaign_id
      where event = 'uncertain' or event = 'failed' and e ->> 'bounce' is distinct from 'hard'
      on conflict (id) do update set error_type = excluded.error_type, error_message = excluded.error_message,
        status = case when o.retry_count >= o.max_retries then 'failed' else 'pending' end
    ), mended as (
      update public.heraldo_send_errors o set status = 'resolved', resolved_at = now(),
        resolution = case s.event when 'sent' then 'It was sent after all.' else 'They had left by then.' end
      from stamped s where s.id = o.id and s.event in ('sent', 'dropped')
    ), reader as (
      update public.heraldo_subscribers r set
        unsubscribed_at = case when event in ('left', 'complained') then coalesce(r.unsubscribed_at, at) else r.unsubscribed_at end,
        lifecycle_stage = case event when 'complained' then 'churned' else r.lifecycle_stage end,
        bounce_type = coalesce(case when event in ('bounced', 'failed') then s.e ->> 'bounce' end, r.bounce_type)
      from stamped s where r.id = s.subscriber_id and (event in ('left', 'complained') or event in ('bounced', 'failed') and s.e ? 'bounce')
    )
    select app.heraldo_job_of(l.mailing_id) as job_id,
      count(*) filter (where s.event in ('sent', 'failed', 'uncertain', 'dropped') and s.before_status = 'waiting') as processed,
      count(*) filter (where s.event = 'sent') as sent,
      -- One that was sent again is no longer among them.
      count(*) filter (where s.event in ('failed', 'uncertain'))
        - count(*) filter (where s.event in ('sent', 'failed', 'uncertain', 'dropped') and s.before_status in ('failed', 'uncertain')) as failed,
      count(*) filter (where s.bounced_at is not null and s.before_bounced is null) as bounced,
      bool_or(s.event = 'complained') as complained, min(s.e ->> 'error') filter (where s.event = 'held') as trouble, bool_or(s.event = 'sent') as flows
    from stamped s join public.mail_letters l on l.id = s.id group by 1
  loop
    update public.heraldo_send_jobs set processed = processed + v.processed, sent = sent + v.sent, failed = failed + v.failed, bounced = bounced + v.bounced,
      error_message = case when v.trouble is not null then 'The mail server can''t be reached at the moment. This goes on by itself. ' || v.trouble
        when v.flows and error_message <> app.heraldo_full_day() then null else error_message end
    where id = v.job_id and ((v.processed, v.sent, v.failed, v.bounced) <> (0, 0, 0, 0) or v.trouble is not null);
    perform app.heraldo_finish(v.job_id, (select has_more from public.mailings where id = v.job_id));
    -- A young domain is looked after at once, before it is known for this.
    if v.bounced > 0 or v.complained then
      perform app.heraldo_watch_domains(workspace_id) from public.heraldo_send_jobs where id = v.job_id;
    end if;
  end loop;
end $$;

create or replace function app.heraldo_follow_tag(p_workspace_id uuid, p_from text, p_to text) returns void
language sql security definer set search_path = '' as $$
  update public.heraldo_segments set conditions = app.heraldo_renamed(conditions, p_from, p_to)
  where workspace_id = p_workspace_id and conditions <> app.heraldo_renamed(conditions, p_from, p_to);
  update public.heraldo_dynamic_content_rules set condition_value = p_to
  where workspace_id = p_workspace_id and condition_field = 'tags' and lower(trim(condition_value)) = lower(p_from);
  update public.heraldo_engagement_rules set threshold = p_to
  where workspace_id = p_workspace_id and trigger_field = 'tags' and lower(trim(threshold)) = lower(p_from);
  update public.heraldo_engagement_rules set action_value = p_to
  where workspace_id = p_workspace_id and action_type in ('add_tag', 'remove_tag') and action_value = p_from;
  update public.heraldo_automations set trigger_config = app.heraldo_renamed_trigger(trigger_config, p_from, p_to), nodes = app.heraldo_renamed_steps(nodes, p_from, p_to)
  where workspace_id = p_workspace_id and strpos(trigger_config::text || nodes::text, trim('"' from to_jsonb(p_from)::text)) > 0;
  update public.heraldo_automation_templates set trigger_config = app.heraldo_renamed_trigger(trigger_config, p_from, p_to), steps = app.heraldo_renamed_steps(steps, p_from, p_to)
  where workspace_id = p_workspace_id and strpos(trigger_config::text || steps::text, trim('"' from to_jsonb(p_from)::text)) > 0
$$;

create or replace function app.heraldo_renamed_trigger(p_config jsonb, p_from text, p_to text) returns jsonb language sql immutable set search_path = '' as $$
  select p_config || coalesce(jsonb_object_agg(key, p_to), '{}') from jsonb_each_text(p_config) where key in ('tag', 'exit_tag') and trim(value) = p_from
$$;

create or replace function app.heraldo_renamed_steps(p_steps jsonb, p_from text, p_to text) returns jsonb language sql immutable set search_path = '' as $$
  select coalesce(jsonb_agg(case when coalesce(asked ->> 'test', n ->> 'kind') in ('tag', 'add_tag', 'remove_tag') and trim(asked ->> 'value') = p_from
    then n || jsonb_build_object(case when n ? 'config' then 'config' else 'data' end, asked || jsonb_build_object('value', p_to)) else n end order by place), '[]')
  from jsonb_array_elements(p_steps) with ordinality s (n, place), app.heraldo_asked(n) asked
$$;
set check_function_bodies = on;
-- End of the functions.
