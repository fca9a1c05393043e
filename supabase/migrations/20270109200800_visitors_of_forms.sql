-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.dealwright_let_visitor(p_digest text, p_visitor text) returns boolean
language plpgsql security definer set search_path = '' as $$
declare v_id constant uuid := (select id from public.dealwright_api_keys where key_hash = p_digest and permissions ? 'form');
begin
  return v_id is null or app.let_visitor('leads ' || v_id, p_visitor, 20);
end $$;

select app.offer('public.dealwright_let_visitor(text,text)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
