-- Which domain a campaign's latest mail came from, however many it sent.
create index on public.heraldo_sends (campaign_id, sent_at) where sent_at is not null;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.people_named(p_workspace_id uuid, p_text text) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(m.user_id), '{}')
  from public.workspace_members m join public.profiles f on f.user_id = m.user_id
  where m.workspace_id = p_workspace_id and m.role <> 'guest' and trim(f.display_name) <> ''
    and lower(p_text) ~ ('@' || regexp_replace(lower(f.display_name), '(\W)', '\\\1', 'g') || '(?![[:lower:][:digit:]])')
$$;

create or replace function public.crewden_process_pay_run(p_id uuid, p_net_total numeric, p_bank_account_id uuid, p_exchange_rate numeric default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.ledgra_pay_runs;
begin
  if not exists (select from public.ledgra_pay_runs where id = p_id and company_id = any (app.my_paying_companies())) then
    raise exception 'Your role doesn''t allow you to pay people.' using errcode = '42501';
  end if;
  v := app.take_pay_run(p_id, null);
  if v.status = 'draft' then
    perform app.move_pay_run(p_id, 'approved', jsonb_strip_nulls(jsonb_build_object('net_total', p_net_total, 'exchange_rate',
      case when coalesce(v.exchange_rate, app.exchange_rate(v.company_id, v.currency, v.payment_date)) is null then p_exchange_rate end)));
  end if;
  perform app.move_pay_run(p_id, 'paid', jsonb_build_object('net_total', p_net_total, 'bank_account_id', p_bank_account_id));
end $$;

select app.offer('public.crewden_process_pay_run(uuid,numeric,uuid,numeric)', 'authenticated');

create or replace function app.heraldo_domain_of(p_campaign_id uuid) returns text language sql stable set search_path = '' as $$
  select app.sending_domain(m.workspace_id, m.from_email, s.sent_at)
  from (select id, sent_at from public.heraldo_sends where campaign_id = p_campaign_id and sent_at is not null order by sent_at desc limit 1) s
  join public.mail_letters l on l.id = s.id join public.mailings m on m.id = l.mailing_id
$$;
set check_function_bodies = on;
-- End of the functions.
