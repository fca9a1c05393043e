-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.assistra_rate(p_link_id uuid, p_rating int, p_comment text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v_ticket_id constant uuid := (select ticket_id from public.assistra_outside_links where id = p_link_id and kind = 'survey');
begin
  update public.assistra_csat_surveys set rating = p_rating, comment = case when p_comment is null then comment else nullif(trim(p_comment), '') end, submitted_at = now() where ticket_id = v_ticket_id;
  update public.assistra_tickets set satisfaction_rating = p_rating where id = v_ticket_id;
end $$;

select app.offer('public.assistra_rate(uuid,integer,text)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
