-- Who writes: as marketing has it, else by the name that somebody gave the workspace.
create or replace function app.heraldo_company(p_workspace_id uuid) returns text
language sql stable security definer set search_path = '' as $$
  select coalesce(nullif(trim(s.company_name), ''), case when w.is_named or w.name not like '% Workspace' then w.name end)
  from public.workspaces w left join public.heraldo_settings s on s.workspace_id = w.id where w.id = p_workspace_id
$$;
create or replace function public.heraldo_company(p_workspace_id uuid) returns text
language sql stable security definer set search_path = '' as $$ select app.heraldo_company(p_workspace_id) $$;
select app.offer('public.heraldo_company(uuid)', 'service_role');

-- Whom the mail of a workspace comes from: its usual sender, or else the one of its settings.
create or replace function public.heraldo_sender(p_workspace_id uuid) returns table (from_name text, from_email text, reply_to text)
language sql stable security definer set search_path = '' as $$
  select coalesce(u.from_name, nullif(s.sender_name, ''), app.heraldo_company(p_workspace_id)), lower(coalesce(u.from_email, nullif(trim(s.sender_email), ''))),
    nullif(case when u.id is null then s.reply_to else u.reply_to_email end, '')
  from (values (1)) one left join public.heraldo_settings s on s.workspace_id = p_workspace_id
  left join public.heraldo_sender_identities u on u.workspace_id = p_workspace_id and u.is_default
$$;
select app.offer('public.heraldo_sender(uuid)', 'service_role');

-- An address counts as verified once a code that was mailed to it came back, whoever wants it otherwise; and one sender
-- is the usual one.
create or replace function app.heraldo_guard_identity() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_has_failed constant boolean := tg_op = 'UPDATE' and old.from_email = new.from_email and 'failed' in (old.status, new.status);
begin
  if not app.is_address(new.from_email) then raise exception '“%” is no e-mail address.', new.from_email using errcode = 'PT422'; end if;
  select 'verified', proven_at, 'email' into new.status, new.verified_at, new.verification_method
  from public.mail_senders where workspace_id = new.workspace_id and address = new.from_email and proven_at is not null;
  if not found then
    new.status := case when v_has_failed then 'failed' else 'pending' end;
    new.verified_at := null;
    new.verification_method := null;
  end if;
  if new.is_default then
    update public.heraldo_sender_identities set is_default = false where workspace_id = new.workspace_id and is_default and id <> new.id;
  end if;
  return new;
end $$;

-- Mails a code to a sender's address.
create or replace function public.heraldo_mail_sender_code(p_id uuid) returns text
language plpgsql security definer set search_path = '' as $$
declare
  v_sender public.heraldo_sender_identities;
  v_code constant text := lpad((('x' || left(replace(gen_random_uuid()::text, '-', ''), 8))::bit(32)::bigint % 1000000)::text, 6, '0');
  v_mailing constant uuid := gen_random_uuid();
begin
  select * into v_sender from public.heraldo_sender_identities where id = p_id and workspace_id = any (app.my_workspaces('editor'));
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  perform public.count_letter(v_sender.from_email, auth.uid());
  insert into app.heraldo_sender_codes (identity_id, email, digest) values (p_id, v_sender.from_email, encode(sha256((p_id || v_code)::bytea), 'hex'))
  on conflict (identity_id) do update set email = excluded.email, digest = excluded.digest, tries = 0, expires_at = excluded.expires_at;
  insert into public.mailings (id, workspace_id, app, is_automatic, subject, html)
  values (v_mailing, v_sender.workspace_id, 'heraldo-code', true, 'Your code is {{code}}',
    '<p>Enter this code to send newsletters from this address:</p><p><strong>{{code}}</strong></p><p>It holds for an hour. If nobody you know asked for it, do nothing.</p>');
  insert into public.mail_letters (mailing_id, email, fields) values (v_mailing, v_sender.from_email, jsonb_build_object('code', v_code));
  perform public.wake_mail();
  return v_sender.from_email;
end $$;
select app.offer('public.heraldo_mail_sender_code(uuid)', 'authenticated');

-- Takes the code that somebody read there. A wrong one is answered, not refused, so that it counts.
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

-- ---------------------------------------------------------------- domains

-- The one number that the sender obeys. A new domain is looked up at once.
create or replace function app.heraldo_keep_limit() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    perform app.heraldo_look_after_domains(new.workspace_id);
  elsif tg_op = 'DELETE' then
    update public.mail_senders set per_day = null where workspace_id = old.workspace_id and address = old.domain;
    -- Its plan leads nobody any more.
    update public.heraldo_warmup_plans set status = 'draft' where workspace_id = old.workspace_id and sender_domain = old.domain and status in ('active', 'paused');
  elsif tg_op = 'UPDATE' and new.daily_send_limit is distinct from old.daily_send_limit then
    insert into public.mail_senders (workspace_id, address, per_day) values (new.workspace_id, new.domain, new.daily_send_limit)
    on conflict (workspace_id, address) do update set per_day = excluded.per_day;
    perform public.wake_mail();
  end if;
  return null;
end $$;

create or replace function public.heraldo_move_warmup(p_domain_id uuid, p_action text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_domain public.heraldo_domain_reputation;
  v_today constant date := (now() at time zone 'UTC')::date;
begin
  select * into v_domain from public.heraldo_domain_reputation where id = p_domain_id and workspace_id = any (app.my_workspaces('admin')) for update;
  if not found then raise exception 'Only admins of this workspace can do that.' using errcode = '42501'; end if;
  if exists (select from public.heraldo_warmup_plans where workspace_id = v_domain.workspace_id and sender_domain = v_domain.domain and status in ('active', 'paused')) then
    raise exception 'A plan leads this warm-up. Pause or change the plan.' using errcode = 'PT409';
  end if;
  case p_action
    when 'start' then
      update public.heraldo_domain_reputation set warmup_status = 'warming', warmup_started_at = now(), warmup_day = 1, warmup_on = v_today,
        plan_id = null, daily_send_limit = 50 where id = p_domain_id;
    when 'pause' then
      update public.heraldo_domain_reputation set warmup_status = 'paused', daily_send_limit = 0 where id = p_domain_id and warmup_status = 'warming';
    when 'resume' then
      -- Its limit comes with the next look at the domains, which is now.
      update public.heraldo_domain_reputation set warmup_status = 'warming' where id = p_domain_id and warmup_status = 'paused';
  end case;
  perform app.heraldo_look_after_domains(v_domain.workspace_id);
end $$;
select app.offer('public.heraldo_move_warmup(uuid,text)', 'authenticated');

-- Looks a domain up at once, for somebody who has just mended its records, and mails another letter that proves them.
create or replace function public.heraldo_check_domain(p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_domain public.heraldo_domain_reputation;
begin
  update public.heraldo_domain_reputation set checked_at = null, spf_status = 'unknown', dkim_status = 'unknown', dmarc_status = 'unknown'
  where id = p_id and workspace_id = any (app.my_workspaces('admin')) returning * into v_domain;
  if not found then raise exception 'Only admins of this workspace can do that.' using errcode = '42501'; end if;
  delete from public.mailings where workspace_id = v_domain.workspace_id and app = 'heraldo-check'
    and split_part(from_email, '@', 2) = v_domain.domain and created_at < now() - interval '5 minutes';
  perform app.heraldo_look_after_domains(v_domain.workspace_id);
end $$;
select app.offer('public.heraldo_check_domain(uuid)', 'authenticated');

create or replace function app.heraldo_look_after_domains(p_workspace_id uuid) returns void language sql set search_path = '' as $$
  select public.schedule_work('heraldo-domains', jsonb_build_object('workspace_id', p_workspace_id), now(), p_workspace_id || ' ' || clock_timestamp())
$$;

-- Days of a warm-up begin where the sender's do, at midnight in UTC, and their limits with them.
create or replace function app.heraldo_plan_warmup(p_workspace_id uuid, p_day date) returns void language sql set search_path = '' as $$
  select public.schedule_work('heraldo-domains', jsonb_build_object('workspace_id', p_workspace_id), p_day::timestamp at time zone 'UTC', p_workspace_id || ' on ' || p_day)
$$;

-- A mail came back, or was reported: a domain that is being warmed up can't wait for tomorrow.
create or replace function app.heraldo_watch_domains(p_workspace_id uuid) returns void language sql security definer set search_path = '' as $$
  select public.schedule_work('heraldo-domains', jsonb_build_object('workspace_id', p_workspace_id), now() + interval '1 minute',
    p_workspace_id || ' ' || date_bin('5 minutes', now(), '2000-01-01Z'))
  where exists (select from public.heraldo_domain_reputation where workspace_id = p_workspace_id and warmup_status = 'warming')
$$;

-- Whoever stops trusting a domain sorts its mail into spam, without a word to us.
create or replace function app.heraldo_tell_trust() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_lost constant text := concat_ws(', ', case when old.spf_status = 'pass' and new.spf_status = 'fail' then 'SPF' end,
    case when old.dkim_status = 'pass' and new.dkim_status = 'fail' then 'DKIM' end, case when old.dmarc_status = 'pass' and new.dmarc_status = 'fail' then 'DMARC' end);
begin
  perform app.heraldo_notify(new.workspace_id, 'reputation_drop', new.domain || ': trouble with your mail',
    format('Receivers can no longer tell that its mail is yours: %s fails. Look at the domain''s DNS records.', v_lost)) where v_lost <> '';
  return null;
end $$;

-- Each domain is looked up every day, and whoever else's comes after it waits.
create or replace function app.heraldo_few_domains() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.heraldo_domain_reputation where workspace_id in (select workspace_id from added) group by workspace_id having count(*) > 50) then
    raise exception 'A workspace has 50 domains at most.' using errcode = 'PT409';
  end if;
  return null;
end $$;

-- A plan that begins brings its domain along, and one that changes is followed at once. What came back before somebody
-- let it go on has been looked at, and stops it no more. Without its plan, a domain goes on with the usual steps.
create or replace function app.heraldo_follow_plan() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' then
    update public.heraldo_domain_reputation set warmup_status = 'warming' where plan_id = old.id and warmup_status = 'paused';
    perform app.heraldo_look_after_domains(old.workspace_id) from public.workspaces where id = old.workspace_id;
    return null;
  end if;
  insert into public.heraldo_domain_reputation (workspace_id, domain)
  select new.workspace_id, new.sender_domain where new.status = 'active' on conflict do nothing;
  if tg_op = 'UPDATE' and new.status = 'active' and old.status <> 'active' then
    update public.heraldo_warmup_plans set judged_from = now() where id = new.id;
  end if;
  perform app.heraldo_look_after_domains(new.workspace_id) where new.status <> 'draft';
  perform app.heraldo_plan_warmup(new.workspace_id, new.start_date) where new.status = 'active';
  return null;
end $$;

-- The domain that a campaign's latest mail came from. Those of an automation go out for years, and their sender may move.
create or replace function app.heraldo_domain_of(p_campaign_id uuid) returns text language sql stable set search_path = '' as $$
  select app.sending_domain(m.workspace_id, m.from_email, s.sent_at)
  from (select id, sent_at from public.heraldo_sends where campaign_id = p_campaign_id and sent_at is not null order by sent_at desc limit 1) s
  join public.mail_letters l on l.id = s.id join public.mailings m on m.id = l.mailing_id
$$;

-- What became of the mails that a domain sent since a day. Campaigns and automations that write from another one don't count.
create or replace function app.heraldo_domain_counts(p_workspace_id uuid, p_domain text, p_from timestamptz) returns jsonb
language sql stable set search_path = '' as $$
  with campaign as (
    select campaign_id, sum(sent) as sent, sum(bounced) as bounced, sum(complained) as complained
    from public.heraldo_counts where workspace_id = p_workspace_id and at >= p_from group by 1
  )
  select jsonb_build_object('sent', coalesce(sum(sent), 0), 'bounced', coalesce(sum(bounced), 0), 'complained', coalesce(sum(complained), 0))
  from campaign where app.heraldo_domain_of(campaign_id) = p_domain
$$;

-- The same to the second, for the few mails of the last days of a warm-up: what came back before somebody let it go on
-- must not stop it again.
create or replace function app.heraldo_warm_counts(p_workspace_id uuid, p_domain text, p_from timestamptz) returns jsonb
language sql stable set search_path = '' as $$
  with campaign as (
    select campaign_id, count(*) as sent, count(bounced_at) as bounced, count(complained_at) as complained
    from public.heraldo_sends where workspace_id = p_workspace_id and sent_at >= p_from group by 1
  )
  select jsonb_build_object('sent', coalesce(sum(sent), 0), 'bounced', coalesce(sum(bounced), 0), 'complained', coalesce(sum(complained), 0))
  from campaign where app.heraldo_domain_of(campaign_id) = p_domain
$$;

-- The domains of a workspace with the plans that lead them, and what they sent in a month, in the last days of their
-- warm-up and today. Trouble of today must not drown in the mails of weeks.
create or replace function public.heraldo_domains(p_workspace_id uuid) returns table (domain jsonb, plan jsonb, month jsonb, warm jsonb, today jsonb)
language sql stable set search_path = '' as $$
  select to_jsonb(d), to_jsonb(p), app.heraldo_domain_counts(d.workspace_id, d.domain, now() - interval '30 days'),
    app.heraldo_warm_counts(d.workspace_id, d.domain, greatest(coalesce(d.warmup_started_at, now()), p.judged_from, now() - interval '3 days')),
    app.heraldo_domain_counts(d.workspace_id, d.domain, date_trunc('day', now(), 'UTC'))
  from public.heraldo_domain_reputation d
  left join public.heraldo_warmup_plans p on p.workspace_id = d.workspace_id and p.sender_domain = d.domain and p.status in ('active', 'paused')
  where d.workspace_id = p_workspace_id order by d.created_at
$$;
select app.offer('public.heraldo_domains(uuid)', 'service_role');

-- Writes what was found out about a domain, and what its plan comes to, and tells of trouble.
create or replace function public.heraldo_keep_domain(p_id uuid, p_domain jsonb, p_plan jsonb default null, p_trouble text[] default '{}') returns void
language plpgsql set search_path = '' as $$
declare v_domain public.heraldo_domain_reputation;
begin
  select * into v_domain from public.heraldo_domain_reputation where id = p_id for update;
  if not found then return; end if;
  v_domain := jsonb_populate_record(v_domain, p_domain);
  update public.heraldo_domain_reputation set reputation_score = v_domain.reputation_score, spf_status = v_domain.spf_status, dkim_status = v_domain.dkim_status,
    dmarc_status = v_domain.dmarc_status, blacklist_count = v_domain.blacklist_count, blacklists = v_domain.blacklists, checked_at = v_domain.checked_at,
    warmup_status = v_domain.warmup_status, warmup_started_at = v_domain.warmup_started_at, warmup_day = v_domain.warmup_day, warmup_on = v_domain.warmup_on,
    plan_id = v_domain.plan_id, daily_send_limit = v_domain.daily_send_limit where id = p_id;
  update public.heraldo_warmup_plans set status = coalesce(p_plan ->> 'status', status), day_logs = coalesce(p_plan -> 'day_logs', day_logs)
  where id = (p_plan ->> 'id')::uuid and workspace_id = v_domain.workspace_id;
  perform app.heraldo_plan_warmup(v_domain.workspace_id, (now() at time zone 'UTC')::date + 1) where v_domain.warmup_status = 'warming';
  perform app.heraldo_notify(v_domain.workspace_id, 'reputation_drop', v_domain.domain || ': trouble with your mail', trouble) from unnest(p_trouble) trouble;
end $$;
select app.offer('public.heraldo_keep_domain(uuid,jsonb,jsonb,text[])', 'service_role');

-- Sends a letter from a domain to our own mailbox, which then knows whether receivers can trust it.
create or replace function public.heraldo_test_domain(p_id uuid, p_mailbox text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_domain public.heraldo_domain_reputation;
  v_from text;
  v_mailing constant uuid := gen_random_uuid();
begin
  select * into v_domain from public.heraldo_domain_reputation where id = p_id;
  select address into v_from from public.mail_senders
  where workspace_id = v_domain.workspace_id and proven_at is not null and split_part(address, '@', 2) = v_domain.domain order by address limit 1;
  if v_from is null or exists (
    select from public.mailings where workspace_id = v_domain.workspace_id and app = 'heraldo-check' and from_email = v_from and created_at > now() - interval '20 hours'
  ) then return; end if;
  insert into public.mailings (id, workspace_id, app, is_automatic, from_email, subject, html)
  values (v_mailing, v_domain.workspace_id, 'heraldo-check', true, v_from, 'Checking ' || v_domain.domain, '<p>This shows whether receivers can trust mail from this domain.</p>');
  insert into public.mail_letters (mailing_id, email) values (v_mailing, p_mailbox);
  perform public.wake_mail();
end $$;
select app.offer('public.heraldo_test_domain(uuid,text)', 'service_role');

create or replace function app.heraldo_check_told(p_events jsonb) returns void language sql security definer set search_path = '' as $$
  update public.heraldo_domain_reputation d set spf_status = e ->> 'spf', dkim_status = e ->> 'dkim', dmarc_status = e ->> 'dmarc', checked_at = now()
  from jsonb_array_elements(p_events) e join public.mail_letters l on l.id = (e ->> 'id')::uuid join public.mailings m on m.id = l.mailing_id
  where e ->> 'event' = 'arrived' and d.workspace_id = m.workspace_id and d.domain = split_part(m.from_email, '@', 2)
$$;
